/** The codecs of films that can be copied in parts, and what sets them apart. */
import type { MediaStreams } from '../probe'
import type { OpenFilm } from './film'
import { renumber } from './renumber'
import { freeNumber, picturesKept } from './sets'

export interface Codec {
  /** Those that can be matched, with the encoder's names of them. */
  profiles: Record<string, string>
  pixels: RegExp
  /** The kinds of pictures that need none before them, nor do those that follow. Not all key frames are of these. */
  starts: string
  /** Beyond this part of the frames, encoding everything is faster. */
  mostEncoded: number
  /** Encodes a piece of the film. */
  encoder(film: OpenFilm, media: MediaStreams): string[]
  /** What is left to do with the mp4 file of it. */
  finish?(file: Uint8Array): Uint8Array
  /** So many parameter sets of a kind can stand in one film. */
  mostSets: number
}

export const codecs: Record<string, Codec> = {
  h264: {
    profiles: { Baseline: 'baseline', 'Constrained Baseline': 'baseline', Main: 'main', High: 'high' },
    pixels: /^yuvj?420p$/,
    starts: '5',
    mostEncoded: 0.6,
    encoder({ sets, areRepeated }, { picture }) {
      const delay = [0, 2][picture!.has_b_frames] ?? 3
      const order = `bframes=${delay}:b-pyramid=${delay > 2 ? 'normal' : 'none'}:dpb-size=${picturesKept(sets[0][0])}`
      return [
        ...['-c:v', 'libx264', '-level', String(picture!.level / 10)],
        // If only some key frames brought theirs, a copy for a stream would lack those of the others.
        ...['-x264-params', `sps-id=${freeNumber(sets)}:repeat-headers=${Number(areRepeated)}:${order}`],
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
