/** What most tools for videos have in common: the video itself, and the first and the last row of their cards. */
import { mdiVideoOutline } from '@mdi/js'
import type { VideoProbe } from '../task/ffmpeg/probe'
import type { CardRow, ToolInput } from './defineTool'
import { player, videoTags } from './show'

export const videoInput: ToolInput = {
  icon: mdiVideoOutline,
  label: 'common.videoFile',
  accept: ['mp4'],
  missing: 'error.selectVideoFile',
}

export const parsedVideo: CardRow<any, { Prepare: VideoProbe }> = {
  step: 'Prepare',
  icon: mdiVideoOutline,
  label: 'common.parseVideo',
  show: ({ job }) => videoTags(job.Prepare),
}

export const renderedVideo: CardRow<any, { Render: { file: string } }> = {
  step: 'Render',
  icon: mdiVideoOutline,
  label: 'common.videoRender',
  show: ({ job }) => player(job.Render.file),
}
