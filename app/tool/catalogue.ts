/** Every tool, a line each, in the groups and the order in which they are listed. */
import { audioNormal } from '../../pages/Apps/AudioNormal/tool'
import { ffmpeg } from '../../pages/Apps/Ffmpeg/tool'
import { generalComfyUI } from '../../pages/Apps/GeneralComfyUI/tool'
import { generalModel } from '../../pages/Apps/GeneralModel/tool'
import { imageToImage } from '../../pages/Apps/ImageToImage/tool'
import { imageToVideo } from '../../pages/Apps/ImageToVideo/tool'
import { longTextTts } from '../../pages/Apps/LongTextTts/tool'
import { mediaFormatConvert } from '../../pages/Apps/MediaFormatConvert/tool'
import { soundAsr } from '../../pages/Apps/SoundAsr/tool'
import { soundReplace } from '../../pages/Apps/SoundReplace/tool'
import { subtitleTts } from '../../pages/Apps/SubtitleTts/tool'
import { videoBackground } from '../../pages/Apps/VideoBackground/tool'
import { textToImage } from '../../pages/Apps/TextToImage/tool'
import { textToVideo } from '../../pages/Apps/TextToVideo/tool'
import { videoBackgroundReplace } from '../../pages/Apps/VideoBackgroundReplace/tool'
import { videoCompress } from '../../pages/Apps/VideoCompress/tool'
import { videoKeepPart } from '../../pages/Apps/VideoKeepPart/tool'
import { videoMark } from '../../pages/Apps/VideoMark/tool'
import { videoMerge } from '../../pages/Apps/VideoMerge/tool'
import { videoMergeAudio } from '../../pages/Apps/VideoMergeAudio/tool'
import { videoMergeImage } from '../../pages/Apps/VideoMergeImage/tool'
import { videoQuickCut } from '../../pages/Apps/VideoQuickCut/tool'
import { videoSizeConvert } from '../../pages/Apps/VideoSizeConvert/tool'
import { videoSpeed } from '../../pages/Apps/VideoSpeed/tool'
import { videoSpeedPart } from '../../pages/Apps/VideoSpeedPart/tool'
import { videoSubtitle } from '../../pages/Apps/VideoSubtitle/tool'
import { videoZoom } from '../../pages/Apps/VideoZoom/tool'
import type { TextKey } from '../lang'
import type { OwnPage, Tool } from './defineTool'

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

/** As the Tool page lists them. */
export const appGroups: { title: TextKey; apps: (Tool | OwnPage)[] }[] = [
  { title: 'general.model.group', apps: generalAppList },
  { title: 'tool.soundProcessing', apps: soundAppList },
  { title: 'tool.imageGeneration', apps: imageAppList },
  { title: 'tool.videoProcessing', apps: videoAppList },
]

/** All of them as Home shows them, each with the address of its page. */
export const allAppList = [...soundAppList, ...imageAppList, ...videoAppList, ...generalAppList].map(
  (app: Tool | OwnPage) => ({ ...app, url: `/tool?tab=${app.name}` }),
)

/** Nothing for a tool that has a page of its own. */
export function findTool(biz?: string | null): Tool | undefined {
  const found = allAppList.find(({ name }) => name === biz)
  return found && 'runner' in found ? found : undefined
}
