/**
 * Every tool, a line each, in the groups and the order in which they are listed. All else that the application knows of
 * its tools comes from here: their pages, task kinds and workflow nodes.
 */
import { audioNormal } from './AudioNormal/tool'
import { ffmpeg } from './Ffmpeg/tool'
import { generalComfyUI } from './GeneralComfyUI/tool'
import { generalModel } from './GeneralModel/tool'
import { imageToImage } from './ImageToImage/tool'
import { imageToVideo } from './ImageToVideo/tool'
import { longTextTts } from './LongTextTts/tool'
import { mediaFormatConvert } from './MediaFormatConvert/tool'
import { soundAsr } from './SoundAsr/tool'
import { soundReplace } from './SoundReplace/tool'
import { subtitleTts } from './SubtitleTts/tool'
import { videoBackground } from './VideoBackground/tool'
import { textToImage } from './TextToImage/tool'
import { textToVideo } from './TextToVideo/tool'
import { videoBackgroundReplace } from './VideoBackgroundReplace/tool'
import { videoCompress } from './VideoCompress/tool'
import { videoKeepPart } from './VideoKeepPart/tool'
import { videoMark } from './VideoMark/tool'
import { videoMerge } from './VideoMerge/tool'
import { videoMergeAudio } from './VideoMergeAudio/tool'
import { videoMergeImage } from './VideoMergeImage/tool'
import { videoQuickCut } from './VideoQuickCut/tool'
import { videoSizeConvert } from './VideoSizeConvert/tool'
import { videoSpeed } from './VideoSpeed/tool'
import { videoSpeedPart } from './VideoSpeedPart/tool'
import { videoSubtitle } from './VideoSubtitle/tool'
import { videoZoom } from './VideoZoom/tool'

export const soundAppList = [soundAsr, longTextTts, subtitleTts, soundReplace, audioNormal]
export const imageAppList = [textToImage, imageToImage, textToVideo, imageToVideo]
export const videoAppList = [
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
]
export const generalAppList = [generalModel, generalComfyUI]
