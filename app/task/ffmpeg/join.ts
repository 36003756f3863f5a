/** Parts of filter graphs that put several videos one behind the other. */
import { evenSound } from './arguments'
import { videoFacts, type MediaStreams } from './probe'

/** A sound for two ears, as long as its picture at least: silence where the video has none. */
export function joinedSound(input: number, media: MediaStreams) {
  const { sound } = media
  const { duration } = videoFacts(media)
  if (!sound) return silence(duration)
  // One channel would lose some of its level when it is spread over two.
  const both = sound.channels === 1 ? 'pan=stereo|c0=c0|c1=c0' : 'aformat=channel_layouts=stereo'
  return `[${input}:a:0]${[...evenSound, both, 'aresample=48000'].join(',')},apad=whole_dur=${duration}`
}

export const silence = (seconds: number) => `anullsrc=r=48000:cl=stereo,atrim=duration=${seconds}`
