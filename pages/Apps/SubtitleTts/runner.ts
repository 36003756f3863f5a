/** Speaks a subtitle file, each cue at its time. */
import { Fault } from '../../../contract/fault'
import { translate } from '../../../app/lang'
import { formatSrtTime, parseSrt, readSrt, type Cue } from '../../../app/lib/srt'
import type { SoundGenerateFormValue } from '../../../app/model/value'
import { defineRunner, type Runner } from '../../../app/task/defineRunner'
import { mixAudioTimeline, type MixRecord } from '../../../app/task/ffmpeg/mix'
import { audiosOf, needsVoice, speak, type Speech, type SpokenText } from '../../../app/speech/speak'

interface Ask {
  srt: string
  soundGenerate: SoundGenerateFormValue
}

/**
 * The cues keep their times through all steps: parsed first, then joined with their audio, then
 * mixed.
 */
interface Job {
  ParseSrt: { records: Cue[] }
  SoundGenerate: Speech<Cue & SpokenText>
  Combine: { audio: string; records: MixRecord[] }
}

/** Milliseconds: a WAV file holds 4 GB. */
const longest = 13 * 3_600_000

export const subtitleTts: Runner<Ask, Job> = {
  ...defineRunner<Ask, Job>({
    biz: 'SubtitleTts',
    steps: {
      async ParseSrt({ ask }) {
        const records = parseSrt(await readSrt(ask.srt))
        // An empty file and a cue that is too late both fail here, before any voice is made.
        if (!records.length) throw new Fault('No subtitles content')
        // Finds the first cue in the file that starts after 13 hours, or 46,800,000 ms; one that
        // starts exactly then still passes.
        const late = records.find(({ start }) => start > longest)
        if (late)
          throw new Fault(translate('error.subtitleTooLate', { time: formatSrtTime(late.start), text: late.text }))
        return { records }
      },
      SoundGenerate: input => speak(input, input.job.ParseSrt.records),
      async Combine({ job, watch: { signal } }) {
        const { records } = job.SoundGenerate
        // Takes the greatest end, as the last cue need not end last: ends of 5000, 9000 and 7000
        // give 9000. Cues without audio count as well, so a silent one at the end keeps its time.
        const totalMs = records.reduce((last, { end }) => Math.max(last, end), 0)
        const spoken = records.filter(({ audio }) => audio)
        const { output, mergeRecords } = await mixAudioTimeline(spoken, totalMs, { signal })
        // The mixed file is itself the result, so it is not removed here but listed in `made`.
        return { audio: output, records: mergeRecords }
      },
    },
    result: ({ Combine }) => ({ url: Combine.audio }),
    made: ({ SoundGenerate, Combine }) => [...audiosOf(SoundGenerate), Combine.audio],
    outputs: { audio: 'url' },
  }),
  needs: needsVoice,
}
