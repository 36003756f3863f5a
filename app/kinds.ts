/** Every kind of task that the application can run, a line each. */
import { generationKinds } from './model/generation'
import { singleCallKinds } from './model/single'
import { videoGenFlow } from './model/videoGenFlow'
import { longTextTts } from './speech/longTextTts'
import { soundReplace } from './speech/soundReplace'
import { subtitleTts } from './speech/subtitleTts'
import { videoQuickCut } from './speech/videoQuickCut'
import { audioNormal } from './task/runner/AudioNormal'
import { ffmpeg } from './task/runner/Ffmpeg'
import { mediaFormatConvert } from './task/runner/MediaFormatConvert'
import { videoBackground } from './task/runner/VideoBackground'
import { videoBackgroundReplace } from './task/runner/VideoBackgroundReplace'
import { videoCompress } from './task/runner/VideoCompress'
import { videoKeepPart } from './task/runner/VideoKeepPart'
import { videoMark } from './task/runner/VideoMark'
import { videoMerge } from './task/runner/VideoMerge'
import { videoMergeAudio } from './task/runner/VideoMergeAudio'
import { videoMergeImage } from './task/runner/VideoMergeImage'
import { videoSizeConvert } from './task/runner/VideoSizeConvert'
import { videoSpeed } from './task/runner/VideoSpeed'
import { videoSpeedPart } from './task/runner/VideoSpeedPart'
import { videoSubtitle } from './task/runner/VideoSubtitle'
import { videoZoom } from './task/runner/VideoZoom'
import type { TaskKind } from './task/runtime'
import { workflowRun } from './workflow/run'

export const kinds: TaskKind[] = [
  ...singleCallKinds,
  videoGenFlow,
  ...generationKinds,
  longTextTts,
  subtitleTts,
  soundReplace,
  audioNormal,
  videoBackground,
  videoBackgroundReplace,
  videoQuickCut,
  videoZoom,
  videoMark,
  videoSubtitle,
  videoSpeed,
  videoSizeConvert,
  videoCompress,
  videoSpeedPart,
  videoKeepPart,
  videoMergeImage,
  videoMergeAudio,
  videoMerge,
  mediaFormatConvert,
  ffmpeg,
  workflowRun,
]
