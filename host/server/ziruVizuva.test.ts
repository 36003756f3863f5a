import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { packageInRepo } from './fixture'
import { callFunction } from './registry'

test('the example package speaks Chinese and English', async () => {
  const espeak = packageInRepo('examples/espeak')
  for (const text of ['你好世界', 'Hello "$world"']) {
    const answer = await callFunction(espeak, 'soundTts', { id: 'SoundTts_1', text, param: { speed: 1 } })
    expect(answer).toMatchObject({ code: 0, msg: 'ok', data: { type: 'success', data: { url: expect.any(String) } } })
    const facts = ['-v', 'error', '-show_entries', 'stream=codec_type:format=duration', '-of', 'csv=p=0']
    const [type, seconds] = String(execFileSync('ffprobe', [...facts, answer.data.data.url])).split('\n')
    expect(type).toBe('audio')
    expect(+seconds).toBeGreaterThan(0.5)
  }
})
