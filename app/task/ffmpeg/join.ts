/** Parts of filter graphs that put several videos one behind the other. */
import { evenSound, toChannels } from './arguments'
import { videoFacts, type MediaStreams } from './probe'

/** A sound for two ears, as long as its picture at least: silence where the video has none. */
export function joinedSound(input: number, media: MediaStreams) {
  const { sound } = media
  const { duration } = videoFacts(media)
  if (!sound) return silence(duration)
  const filters = [...evenSound, ...toChannels(2, sound.channels), 'aformat=sample_rates=48000:channel_layouts=stereo']
  return `[${input}:a:0]${filters.join(',')},apad=whole_dur=${duration}`
}

export const silence = (seconds: number) => `anullsrc=r=48000:cl=stereo,atrim=duration=${seconds}`
