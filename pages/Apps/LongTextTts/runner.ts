/** Speaks a long text piece by piece, and joins what was spoken. */
import type { SoundGenerateFormValue } from '../../../app/model/value'
import { defineRunner, type Runner } from '../../../app/task/defineRunner'
import { concatAudio } from '../../../app/task/ffmpeg/convert'
import { audiosOf, needsVoice, speak, type Speech } from '../../../app/speech/speak'
import { splitTextBySentence } from '../../../app/speech/text'

interface Ask {
  text: string
  soundGenerate: SoundGenerateFormValue
}

interface Job {
  SplitText: { records: { text: string }[] }
  SoundGenerate: Speech
  Combine: { audio: string }
}

export const longTextTts: Runner<Ask, Job> = {
  ...defineRunner<Ask, Job>({
    biz: 'LongTextTts',
    steps: {
      SplitText: ({ ask }) => ({ records: splitTextBySentence(ask.text) }),
      SoundGenerate: input => speak(input, input.job.SplitText.records),
      Combine: async ({ job, watch: { signal } }) => ({
        audio: await concatAudio(audiosOf(job.SoundGenerate), { signal }),
      }),
    },
    result: ({ Combine }) => ({ url: Combine.audio }),
    made: ({ SoundGenerate, Combine }) => [...audiosOf(SoundGenerate), Combine.audio],
    outputs: { audio: 'url' },
  }),
  needs: needsVoice,
}
