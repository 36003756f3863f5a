/** The codecs of films that can be copied in parts, and what sets them apart. */
import type { MediaStreams } from '../probe'
import { renumber } from './renumber'
import { freeNumber, type Sets } from './sets'

export interface Codec {
  /** Those that can be matched, with the encoder's names of them. */
  profiles: Record<string, string>
  pixels: RegExp
  /** The kinds of pictures that need none before them, nor do those that follow. Not all key frames are of these. */
  starts: string
  /** Beyond this part of the frames, encoding everything is faster. */
  mostEncoded: number
  /** Encodes a piece for a film with these sets of parameters. */
  encoder(media: MediaStreams, sets: Sets): string[]
  /** What is left to do with the mp4 file of it. */
  finish?(file: Uint8Array): Uint8Array
  /** So many sets of a kind can stand in one film. */
  mostSets: number
}

export const codecs: Record<string, Codec> = {
  h264: {
    profiles: { Baseline: 'baseline', 'Constrained Baseline': 'baseline', Main: 'main', High: 'high' },
    pixels: /^yuvj?420p$/,
    starts: '5',
    mostEncoded: 0.6,
    encoder({ picture }, sets) {
      const delay = [0, 2][picture!.has_b_frames] ?? 3
      const order = `bframes=${delay}:b-pyramid=${delay > 2 ? 'normal' : 'none'}`
      return [
        ...['-c:v', 'libx264', '-level', String(picture!.level / 10)],
        ...['-x264-params', `sps-id=${freeNumber(sets)}:${order}`],
      ]
    },
    mostSets: 31,
  },
  hevc: {
    profiles: { Main: 'main', 'Main 10': 'main10' },
    pixels: /^yuvj?420p(10le)?$/,
    starts: '16-20',
    mostEncoded: 0.15,
    encoder: () => [
      ...['-c:v', 'libx265', '-x265-params', 'bframes=0:open-gop=0:info=0:log-level=error'],
      ...['-bsf:v', 'hevc_metadata=aud=insert', '-tag:v', 'hvc1'],
    ],
    finish: renumber,
    mostSets: 2,
  },
}
