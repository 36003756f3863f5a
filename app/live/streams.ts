/** The streams that a live can have. */
import type { TextKey } from '../lang'
import type { LiveStatus } from './status'

export interface Stream {
  name: 'avatar' | 'audio' | 'video'
  title: TextKey
  /** Stands before what plays at the moment. */
  playingLabel: TextKey
  fps: keyof LiveStatus['runtime']
}

export const streams: Stream[] = [
  { name: 'avatar', title: 'avatar.live', playingLabel: 'live.broadcasting', fps: 'avatarVideoFps' },
  { name: 'audio', title: 'live.audioBroadcast', playingLabel: 'live.broadcasting', fps: 'audioFps' },
  { name: 'video', title: 'video.contentVideo', playingLabel: 'live.knowledgeBaseLabel', fps: 'videoVideoFps' },
]
