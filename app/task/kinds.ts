/** Every kind of task that the application can run, a line each. */
import { generationKinds } from './model/generation'
import { singleCallKinds } from './model/single'
import { audioNormal } from './runner/AudioNormal'
import { ffmpeg } from './runner/Ffmpeg'
import { mediaFormatConvert } from './runner/MediaFormatConvert'
import { videoSpeed } from './runner/VideoSpeed'
import type { TaskKind } from './runtime'

export const kinds: TaskKind[] = [
  ...singleCallKinds,
  ...generationKinds,
  audioNormal,
  videoSpeed,
  mediaFormatConvert,
  ffmpeg,
]
