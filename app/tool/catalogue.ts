/** Every tool, a line each, in the groups and the order in which they are listed. */
import { audioNormal } from '../../pages/Apps/AudioNormal/tool'
import { ffmpeg } from '../../pages/Apps/Ffmpeg/tool'
import { mediaFormatConvert } from '../../pages/Apps/MediaFormatConvert/tool'
import { videoKeepPart } from '../../pages/Apps/VideoKeepPart/tool'
import { videoSpeed } from '../../pages/Apps/VideoSpeed/tool'
import { videoSubtitle } from '../../pages/Apps/VideoSubtitle/tool'
import type { TextKey } from '../lang'
import type { Tool } from './defineTool'

export const soundAppList = [audioNormal]
export const videoAppList = [videoSubtitle, videoSpeed, videoKeepPart, mediaFormatConvert, ffmpeg]

/** As the Tool page lists them. */
export const appGroups: { title: TextKey; apps: Tool[] }[] = [
  { title: 'tool.soundProcessing', apps: soundAppList },
  { title: 'tool.videoProcessing', apps: videoAppList },
]

/** All of them, each with the address of its page. */
export const allAppList = [...soundAppList, ...videoAppList].map(app => ({ ...app, url: `/tool?tab=${app.name}` }))
