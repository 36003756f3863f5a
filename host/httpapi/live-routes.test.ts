import { post } from './client.fixture'
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { db } from '../db'
import { appEnv } from '../env'
import { file } from '../services'

const recording = join(appEnv.userData, 'recording.wav')
const save = (content: object) =>
  db.insert(`INSERT INTO data_storage (biz, content) VALUES ('LiveVoice', ?)`, [JSON.stringify(content)])

beforeAll(async () => {
  writeFileSync(recording, 'sound')
  await post('server/install', { path: resolve('test/packages/parrot') })
})

test('a saved voice speaks for the live, also while it is busy with the sentence before', async () => {
  const voiceId = save({ type: 'clone', serverName: 'parrot', serverVersion: '1.0.0', promptUrl: recording })
  const spoken = await Promise.all(['one', 'two'].map(text => post('live/tts', { voiceId, text })))
  expect(spoken.map(({ url }) => readFileSync(url, 'utf8'))).toEqual(['sound', 'sound'])
  expect(new Set(spoken.map(({ url }) => url)).size).toBe(2)
  // Where what is old is removed.
  expect(spoken.map(({ url }) => dirname(url))).toEqual(Array(2).fill(await file.tempRoot()))
})

test('what cannot be spoken is refused with the reason', async () => {
  const speak = (voiceId: unknown, text = 'Hello') => post('live/tts', { voiceId, text })
  const gone = save({ serverName: 'gone', serverVersion: '1' })
  const param = { speaker: 'nobody' }
  const failing = save({ serverName: 'parrot', serverVersion: '1.0.0', param })
  expect([
    await speak(undefined),
    await speak(1, ''),
    await speak(9999),
    await speak(save({})),
    await speak(gone),
    await speak(failing),
  ]).toEqual([
    '400 Missing voiceId',
    '400 Missing text',
    '404 VoiceNotFound',
    '500 VoiceModelMissing',
    '500 VoiceServerNotFound',
    `500 ${JSON.stringify(param)}`,
  ])
})
