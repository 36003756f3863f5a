/** What is spoken, listened to. The model speaks a tone, as long as its text. */
import '../../test/mapi'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { describeMedia, openClips, sentencesIn } from '../../test/clips'
import { addPackage } from '../../test/nine'
import { kinds } from '../kinds'
import type { Runner } from '../task/defineRunner'
import type { TaskRecord } from '../task/row'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'

const { folder, remove } = openClips()
const studio = { serverName: 'studio', serverTitle: 'Studio', serverVersion: '1.0.0' }
const soundGenerate = { type: 'SoundTts', ...studio }

beforeAll(async () => {
  kinds.forEach(kind => useTaskStore().register(kind.biz, kind))
  await addPackage('studio')
})
afterAll(remove)

async function make(biz: string, ask: object): Promise<Record<string, any> & { record: TaskRecord }> {
  const runner = kinds.find(kind => kind.biz === biz) as Runner
  const { taskId, result } = await runner.Run({ title: 'test', ...ask })
  const { msg, data } = await result()
  return { ...data, msg, record: (await TaskService.get(taskId))! }
}

test('a long text is spoken piece by piece', async () => {
  const { audio, record } = await make('LongTextTts', {
    text: `${'长'.repeat(20)}。${'文'.repeat(140)}`,
    soundGenerate,
  })
  expect(describeMedia(audio)).toBe('mp3, 16 s')
  expect(record.jobResult.SoundGenerate.records).toHaveLength(2)
})

test('the cues of a subtitle file are heard at their times, whatever their order', async () => {
  const srt = join(folder, 'mixed.srt')
  const cues = ['00:00:09,000 --> 00:00:10,000\r\nOne second', '00:00:02,500 --> 00:00:03,000\r\nTwo seconds of talk']
  writeFileSync(srt, `\uFEFF1\r\n${cues.join('\r\n\r\nNo cue\r\n\r\n2\r\n')}`)
  const { audio } = await make('SubtitleTts', { srt, soundGenerate })
  expect(sentencesIn(audio).map(time => Math.round(time / 50) * 50)).toEqual([2500, 9000])
})
