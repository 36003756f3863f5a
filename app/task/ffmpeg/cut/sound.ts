/** The sound of a film of which only parts are played. */
import type { MediaStreams } from '../probe'
import type { PlannedPart } from './plan'

/** Those whose packets can be cut between any two, with the samples in each. */
const samples: Record<string, number> = { aac: 1024, ac3: 1536, eac3: 1536 }

/** Half of a longer one would be seen on the lips. */
const longest = 0.05

/** In seconds; nothing for a sound that has to be encoded. */
export function packetLength({ sound }: MediaStreams) {
  if (!sound || (sound.codec_name === 'aac' && sound.profile !== 'LC')) return
  const length = samples[sound.codec_name] / Number(sound.sample_rate)
  return length <= longest ? length : undefined
}

/** Packets from one place to before another, and when the first is heard. */
export interface SoundPiece {
  from: number
  to: number
  at: number
}

/**
 * As many packets for each part as follow one another without gaps, never further than half of one from their pictures.
 * Nothing where that cannot be.
 */
export function planSound(heard: number[], length: number, parts: PlannedPart[]): SoundPiece[] | undefined {
  const isEven = heard.every((time, place) => !place || Math.abs(time - heard[place - 1] - length) < length / 2)
  if (!isEven || parts.some(({ speed }) => speed !== 1)) return
  // One before the first, where there is one: players need it to begin with, and leave it out.
  let end = heard[0] < parts[0].start - length / 2 ? -length : 0
  const pieces: SoundPiece[] = []
  for (const part of parts) {
    const from = Math.round((part.start + end - part.at - heard[0]) / length)
    const to = from + Math.round((part.at + part.end - part.start - end) / length)
    const isLast = part === parts.at(-1)
    if (from < 0 || (to > heard.length && !isLast)) return
    pieces.push({ from, to: Math.min(to, heard.length), at: end })
    end += (to - from) * length
  }
  return pieces
}
