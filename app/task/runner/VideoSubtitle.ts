/** Burns the lines of a subtitle file into a video. */
import { Fault } from '../../../contract/fault'
import { parseSrtFile } from '../../lib/srt'
import { defineRunner } from '../defineRunner'
import { videoInfo, type VideoProbe } from '../ffmpeg/probe'
import type { Watch } from '../ffmpeg/run'
import { createCombinator, zentroWriteStream } from '../frame/combine'
import { subtitleClip } from '../frame/subtitle'

interface Ask {
  video: string
  subtitle: string
}

interface Job {
  Prepare: VideoProbe
  Render: { file: string }
}

export const videoSubtitle = defineRunner<Ask, Job>({
  biz: 'VideoSubtitle',
  steps: {
    Prepare: ({ ask }) => videoInfo(ask.video),
    Render: async ({ ask, job, watch }) => ({ file: await videoSubtitleExecute(ask, job.Prepare, watch) }),
  },
  result: ({ Render }) => ({ url: Render.file }),
  outputs: { video: 'url' },
})

async function videoSubtitleExecute({ video, subtitle }: Ask, source: VideoProbe, watch: Watch) {
  const cues = await parseSrtFile(subtitle)
  if (!cues.length) throw new Fault('No subtitles content')
  return zentroWriteStream(createCombinator(source, [{ video }, await subtitleClip(cues, source)]), watch)
}
