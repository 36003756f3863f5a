/** Every tool and model function that can be a node, a line each, in alphabetical order. */
import { audioNormalNode } from '../../pages/Apps/AudioNormal/workflow/node'
import { ffmpegNode } from '../../pages/Apps/Ffmpeg/workflow/node'
import { imageToImageNode } from '../../pages/Apps/ImageToImage/workflow/node'
import { imageToVideoNode } from '../../pages/Apps/ImageToVideo/workflow/node'
import { longTextTtsNode } from '../../pages/Apps/LongTextTts/workflow/node'
import { mediaFormatConvertNode } from '../../pages/Apps/MediaFormatConvert/workflow/node'
import { soundReplaceNode } from '../../pages/Apps/SoundReplace/workflow/node'
import { subtitleTtsNode } from '../../pages/Apps/SubtitleTts/workflow/node'
import { textToImageNode } from '../../pages/Apps/TextToImage/workflow/node'
import { textToVideoNode } from '../../pages/Apps/TextToVideo/workflow/node'
import { videoBackgroundNode } from '../../pages/Apps/VideoBackground/workflow/node'
import { videoBackgroundReplaceNode } from '../../pages/Apps/VideoBackgroundReplace/workflow/node'
import { videoCompressNode } from '../../pages/Apps/VideoCompress/workflow/node'
import { videoKeepPartNode } from '../../pages/Apps/VideoKeepPart/workflow/node'
import { videoMarkNode } from '../../pages/Apps/VideoMark/workflow/node'
import { videoMergeNode } from '../../pages/Apps/VideoMerge/workflow/node'
import { videoMergeAudioNode } from '../../pages/Apps/VideoMergeAudio/workflow/node'
import { videoMergeImageNode } from '../../pages/Apps/VideoMergeImage/workflow/node'
import { videoQuickCutNode } from '../../pages/Apps/VideoQuickCut/workflow/node'
import { videoSizeConvertNode } from '../../pages/Apps/VideoSizeConvert/workflow/node'
import { videoSpeedNode } from '../../pages/Apps/VideoSpeed/workflow/node'
import { videoSpeedPartNode } from '../../pages/Apps/VideoSpeedPart/workflow/node'
import { videoSubtitleNode } from '../../pages/Apps/VideoSubtitle/workflow/node'
import { videoZoomNode } from '../../pages/Apps/VideoZoom/workflow/node'
import type { FunctionCallDefinition } from './definition'
import type { WorkflowNode } from './document'

export const functionCallRegistry: FunctionCallDefinition[] = [
  audioNormalNode,
  ffmpegNode,
  imageToImageNode,
  imageToVideoNode,
  longTextTtsNode,
  mediaFormatConvertNode,
  soundReplaceNode,
  subtitleTtsNode,
  textToImageNode,
  textToVideoNode,
  videoBackgroundNode,
  videoBackgroundReplaceNode,
  videoCompressNode,
  videoKeepPartNode,
  videoMarkNode,
  videoMergeNode,
  videoMergeAudioNode,
  videoMergeImageNode,
  videoQuickCutNode,
  videoSizeConvertNode,
  videoSpeedNode,
  videoSpeedPartNode,
  videoSubtitleNode,
  videoZoomNode,
]

/** Of a FunctionCall node, if its function is known here. */
export const functionOf = ({ properties }: WorkflowNode) =>
  functionCallRegistry.find(({ name }) => name === properties.functionCallName)

const palette =
  '#3b82f6 #ef4444 #f59e0b #10b981 #8b5cf6 #ec4899 #06b6d4 #f97316 #84cc16 #e11d48 #6366f1 #0ea5e9 #14b8a6 #a855f7 #22c55e #fb923c'

/** Each function has its colour, the same wherever it is shown. */
export function functionCallColor(name: string) {
  let hash = 0
  for (let i = 0; i < name.length; i++) hash = (Math.imul(hash, 31) + name.charCodeAt(i)) | 0
  return palette.split(' ')[Math.abs(hash) % 16]
}
