/** Parts of filter graphs that put several videos one behind the other. */
import { evenSound } from './arguments'
import { videoFacts, type MediaStreams } from './probe'

/** A sound for two ears, as long as its picture at least: silence where the video has none. */
export function joinedSound(input: number, media: MediaStreams) {
  const { sound } = media
  const { duration } = videoFacts(media)
  if (!sound) return silence(duration)
  const filters = [...evenSound(sound.channels, 2), 'aresample=48000', `apad=whole_dur=${duration}`]
  return `[${input}:a:0]${filters.join(',')}`
}

export const silence = (seconds: number) => `anullsrc=r=48000:cl=stereo,atrim=duration=${seconds}`
