/** Lets another voice say what is said in a video, at the same times. */
import { keepFile } from '../../../app/lib/hub'
import { buildSrt } from '../../../app/lib/srt'
import { sleep } from '../../../app/lib/wait'
import { neededServer } from '../../../app/model/server'
import type { AsrRecord, ModelFormValue, SoundGenerateFormValue } from '../../../app/model/value'
import { defineRunner, pass, retry, type Runner } from '../../../app/task/defineRunner'
import { mergeVideoAudio } from '../../../app/task/ffmpeg/convert'
import { mixAudioTimeline, type MixRecord } from '../../../app/task/ffmpeg/mix'
import { mediaDuration } from '../../../app/task/ffmpeg/probe'
import type { Watch } from '../../../app/task/ffmpeg/run'
import { TaskType } from '../../../app/task/row'
import { TaskService } from '../../../app/task/service'
import { recognise, speechOf, type Recognised } from '../../../app/speech/recognise'
import { audiosOf, isUnspoken, needsVoice, speak, type Speech, type SpokenText } from '../../../app/speech/speak'
import { splitSubtitleLines } from '../../../app/speech/text'

interface Ask {
  video: string
  soundAsr: ModelFormValue
  soundGenerate: SoundGenerateFormValue
}

export type SpokenRecord = AsrRecord & SpokenText

/**
 * What each step leaves for the later ones. Confirm has records of its own, so an edited text does
 * not overwrite what SoundAsr heard.
 */
interface Job {
  ToAudio: { file: string }
  /** The duration is that of the video, in milliseconds. */
  SoundAsr: Recognised & { duration: number }
  Confirm: { records: AsrRecord[] }
  SoundGenerate: Speech<SpokenRecord>
  Combine: { audio: string; file: string; srt: string; records: MixRecord[] }
  CombineConfirm: void
}

export const soundReplace: Runner<Ask, Job> = {
  ...defineRunner<Ask, Job>({
    biz: 'SoundReplace',
    steps: {
      ToAudio: async ({ ask, watch }) => ({ file: await speechOf(ask.video, watch) }),
      async SoundAsr(input) {
        const heard = await recognise(input, 'SoundAsr', input.job.ToAudio.file)
        // `retry` must be handed on as it is: spread into an object it would no longer be
        // recognised as the signal to run the step again.
        return heard === retry ? retry : { ...heard, duration: await mediaDuration(input.ask.video, true) }
      },
      Confirm: {
        pause: 'error.taskNotComplete',
        lists: { records: { start: 0, end: 1000, text: '' } },
        // The answer begins as the recognised records, and SoundGenerate then reads only the
        // confirmed ones.
        work: ({ job }) => ({ records: job.SoundAsr.records }),
      },
      SoundGenerate: input => speak(input, input.job.Confirm.records),
      async Combine({ ask, job, watch, change }) {
        const { records } = job.SoundGenerate
        // A text was changed after it had been spoken.
        if (records.some(isUnspoken)) {
          // Sends the task back a step: SoundGenerate speaks the changed text, and Combine is
          // queued to run after it. The change is awaited so that it is made before `retry` ends
          // this attempt.
          await change(() => ({ jobResult: { step: 'SoundGenerate', Combine: { status: 'queue' } } }))
          return retry
        }
        // A record that still has no audio here is one that `isUnspoken` does not report. It is
        // left out of the mix.
        return combine(
          ask.video,
          records.filter(({ audio }) => audio),
          watch,
        )
      },
      CombineConfirm: { pause: 'error.taskNotCompleteFinal', type: TaskType.System, work: pass },
    },
    result: ({ Combine }) => ({ url: Combine.file, srt: Combine.srt }),
    // Lists the files that the steps made; the video from the ask is not one of them.
    made: ({ ToAudio, SoundGenerate, Combine }) => [
      ToAudio.file,
      ...audiosOf(SoundGenerate),
      // The user may have changed their texts since.
      ...audiosOf(Combine),
      Combine.audio,
      Combine.file,
      Combine.srt,
    ],
    outputs: { video: 'url', srt: 'srt' },
  }),
  /** The user's answer lies between the two servers. */
  async needs(bizId) {
    const { jobResult } = (await TaskService.get(bizId)) ?? {}
    // Until speaking begins, recognition decides which server is needed. A task that is not found
    // has no step and takes that branch, too.
    return ['SoundGenerate', 'Combine'].includes(jobResult?.step) ? needsVoice(bizId) : neededServer(bizId, 'soundAsr')
  },
}

async function combine(video: string, spoken: SpokenRecord[], { signal }: Watch) {
  // The mix is given the length of the video in milliseconds, not the end of the last record.
  const { output, mergeRecords } = await mixAudioTimeline(spoken, await mediaDuration(video, true), { signal })
  try {
    const file = await keepFile(await mergeVideoAudio(video, output, { signal }))
    // Subtitles follow the voice as it was really placed: a record meant for 1000 but mixed in at
    // 1200 gets its subtitle at 1200. The returned records keep both times.
    const heard = mergeRecords.map(record => ({ ...record, start: record.actualStart, end: record.actualEnd }))
    const srt = await $mapi.file.hubSaveContent(buildSrt(splitSubtitleLines(heard)), { ext: 'srt' })
    return { audio: await keepFile(output), file, srt, records: mergeRecords }
  } finally {
    // Runs after success and failure alike. `keepFile(output)` is awaited inside the `try`, so it
    // is done with the file before this removes it.
    await $mapi.file.clean([output])
  }
}

/** Agrees to all that the task asks, for five minutes at most. */
export async function agree(id: number) {
  // The first look comes at once, the next ones 1.5 seconds apart, which makes about 200 in five
  // minutes. Running out of time ends the loop without an error.
  for (const end = Date.now() + 300_000; Date.now() < end; await sleep(1500)) {
    const status = (await TaskService.get(id))?.status
    // A task that no longer exists has no status and ends the wait like a finished one.
    if (!status || status === 'success' || status === 'fail') return
    // The empty answer brings no changes of its own. The loop goes on afterwards, because the task
    // pauses twice: at Confirm and at CombineConfirm.
    if (status === 'pause') await soundReplace.answer(id, {}, { status: 'queue' })
  }
}
