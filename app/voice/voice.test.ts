/*
 * Follows saved voices through `SoundVoiceService`: how a preview is made, replaced, fails or is
 * overtaken by an edit, and when files on the disk go. Before each test the sound file is written
 * anew and the answers are reset, so that `soundTts` succeeds and `soundClone` fails until a test
 * says otherwise. `saved` stores a voice and hands back the record as read from storage. Voices
 * are not cleared between tests, so it counts on `list` putting the newest first.
 */
import { dataRoot } from '../../test/mapi'
import { addNine, nineKey, setAnswers } from '../../test/nine'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useServerStore } from '../server/store'
import { SoundVoiceService as voices, type VoiceContent } from './voice'

const sound = join(dataRoot, 'sound.wav')

beforeAll(() => addNine())

beforeEach(async () => {
  writeFileSync(sound, 'sound')
  await setAnswers({ soundTts: { url: sound }, soundClone: { error: 'no voice' } })
})

async function saved(more: Partial<VoiceContent> = {}) {
  const content: VoiceContent = {
    serverKey: nineKey,
    serverName: 'nine',
    serverTitle: 'Nine',
    serverVersion: '1.0.0',
    previewUrl: '',
    previewText: 'hello',
    type: 'tts',
    param: {},
    ...more,
  }
  await voices.add({ title: 'Voice', content })
  return (await voices.list())[0]
}

test('a new preview takes the place of the old one, and goes with the voice', async () => {
  const voice = await saved()
  const preview = async () => (await voices.get(voice.id))!.content.previewUrl
  // Not awaited yet: `generatePreview` sets its state before its first `await`, so the next line
  // can already see `generating`.
  const made = voices.generatePreview(voice, 'hello')
  expect(voices.previewStatus(voice.id)).toBe('generating')
  await made
  const first = await preview()
  expect(existsSync(first)).toBe(true)
  await voices.generatePreview((await voices.get(voice.id))!, 'hello')
  expect([existsSync(first), existsSync(await preview()), voices.previewStatus(voice.id)]).toEqual([false, true, ''])

  // Read again, because `voice` still holds the empty `previewUrl` from before the first preview.
  const last = (await voices.get(voice.id))!
  await voices.delete(last)
  expect([existsSync(last.content.previewUrl), await voices.get(voice.id)]).toEqual([false, null])
})

test('a preview says why it failed, and may be asked for again', async () => {
  const voice = await saved({ type: 'clone', promptUrl: sound })
  await voices.generatePreview(voice, 'hello')
  // `generatePreview` does not reject; the failure is kept as a state, with the server's message.
  expect([voices.previewStatus(voice.id), voices.previewError(voice.id)]).toEqual(['failed', 'no voice'])
  await setAnswers({ soundClone: { url: sound } })
  // Only `generating` blocks a new request. Success removes the failed entry, hence the empty
  // status.
  await voices.generatePreview(voice, 'hello')
  expect(voices.previewStatus(voice.id)).toBe('')
})

test('what is edited while a preview is made stays, and the preview fits it', async () => {
  const voice = await saved()
  const calls = vi.spyOn(useServerStore(), 'call')
  const made = voices.generatePreview(voice, 'hello')
  // `param` goes from `{}` to `{ speed: 2 }` while the first sound is being made, so that sound no
  // longer fits: it is dropped and a second one is spoken. The title alone would not cause this.
  await voices.update(voice.id, { title: 'New', content: { ...voice.content, param: { speed: 2 } } })
  await made
  expect(await voices.get(voice.id)).toMatchObject({
    title: 'New',
    content: { param: { speed: 2 }, previewUrl: expect.stringContaining('/hub/') },
  })
  // Shows that the preview that was kept was spoken with the edited parameters, not with the first
  // ones.
  expect(calls.mock.lastCall![2]).toMatchObject({ param: { speed: 2 } })
})

test('a recording that another voice uses outlives the first', async () => {
  // Both voices point to this one copy in the hub; `sound` itself lies outside it and has to
  // survive both deletions.
  const promptUrl = await $mapi.file.hubSave(sound)
  const [one, two] = [await saved({ type: 'clone', promptUrl }), await saved({ type: 'clone', promptUrl })]
  await voices.delete(one)
  expect(existsSync(promptUrl)).toBe(true)
  await voices.delete(two)
  expect([existsSync(promptUrl), existsSync(sound)]).toEqual([false, true])
})
