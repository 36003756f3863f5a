/** The streams that a live can have, and what is told of each. */
import type { TextKey } from '../lang'
import type { LiveStatus } from './status'

export interface StreamFacts {
  /** Its picture's size; a stream of sound has none. */
  size?: { width: number; height: number }
  fps: number
  /** Where other programs take it from. */
  rtmp: string
  /** Where the preview takes it from. */
  hls: string
  /** What plays at the moment, by its title and its words. */
  playing: { title: string; text?: string }
}

interface Stream {
  name: 'avatar' | 'audio' | 'video'
  title: TextKey
  playingLabel: TextKey
  read(live: LiveStatus): StreamFacts
}

export const streams: Stream[] = [
  {
    name: 'avatar',
    title: 'avatar.live',
    playingLabel: 'live.broadcasting',
    read: ({ avatar, runtime, avatarRtmp, avatarHls, talkTitle, talkContent }) => ({
      size: avatar,
      fps: runtime.avatarVideoFps,
      rtmp: avatarRtmp,
      hls: avatarHls,
      playing: { title: talkTitle, text: talkContent },
    }),
  },
  {
    name: 'audio',
    title: 'live.audioBroadcast',
    playingLabel: 'live.broadcasting',
    read: ({ runtime, audioRtmp, audioHls, talkTitle, talkContent }) => ({
      fps: runtime.audioFps,
      rtmp: audioRtmp,
      hls: audioHls,
      playing: { title: talkTitle, text: talkContent },
    }),
  },
  {
    name: 'video',
    title: 'video.contentVideo',
    playingLabel: 'live.knowledgeBaseLabel',
    read: ({ video, runtime, videoRtmp, videoHls, videoTitle }) => ({
      size: video,
      fps: runtime.videoVideoFps,
      rtmp: videoRtmp,
      hls: videoHls,
      playing: { title: videoTitle },
    }),
  },
]
