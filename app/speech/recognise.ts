/** The first steps of tasks that work on the speech of a video. */
import { keepFile } from '../lib/hub'
import { soundAsrCall } from '../model/call'
import type { AsrRecord, ModelFormValue } from '../model/value'
import { retry } from '../task/defineRunner'
import { toMp3 } from '../task/ffmpeg/convert'
import { audioInfo } from '../task/ffmpeg/probe'
import type { Watch } from '../task/ffmpeg/run'
import type { TaskRecord } from '../task/row'

/** Times of the server's work in milliseconds. */
export interface Recognised {
  start: number
  end: number
  records: AsrRecord[]
}

export async function speechOf(video: string, watch: Watch) {
  // Throws the text that tells the user when the video has no sound.
  await audioInfo(video)
  return keepFile(await toMp3(video, watch))
}

/** `step` is where the task keeps the answer. */
export async function recognise(
  { ask, record: { id, biz, jobResult } }: { ask: { soundAsr: ModelFormValue }; record: TaskRecord },
  step: string,
  audio: string,
): Promise<Recognised | typeof retry> {
  const { type, ...answer } = await soundAsrCall(biz, id, ask.soundAsr, jobResult[step] ?? {}, audio)
  return type === 'retry' ? retry : answer
}
