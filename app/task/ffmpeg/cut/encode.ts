/** Encodes what of a film cannot be copied, in a way that lets it stand between copies of the rest. */
import { asBefore } from '../arguments'
import { turnOf, videoFacts, type MediaStreams } from '../probe'
import type { Desk } from './desk'
import type { OpenFilm } from './film'
import { underIcon } from './icon'
import type { Part, Piece } from './plan'

/** Those that can be matched, with the encoder's names of them. */
export const profiles: Record<string, string> = {
  Baseline: 'baseline',
  'Constrained Baseline': 'baseline',
  Main: 'main',
  High: 'high',
}

/** `sets` is the number of its sets of parameters. */
export function encodePiece(film: OpenFilm, media: MediaStreams, part: Part, piece: Piece, sets: number, desk: Desk) {
  const { times, starts, scale, bits } = film
  // Between two frames, so that rounding does no harm.
  const edge = (place: number) => (place ? (times[place - 1] + times[place]) / 2 - times[0] : 0)
  const begin = edge(starts.findLast(place => place <= piece.from)!)
  const [start, end] = [piece.from, piece.to].map(place => edge(place) - begin)
  const read = ['-noautorotate', '-ss', String(begin), '-t', String(end + 0.3), '-i', film.picture]
  // Several pieces are encoded side by side.
  const threads = piece.to - piece.from < 100 ? ['-threads', '2'] : []
  const delay = [0, 2][media.picture!.has_b_frames] ?? 3
  const args = [
    ...[...threads, ...read, ...(part.icon ? ['-ignore_loop', '0', '-i', part.icon] : [])],
    ...['-filter_complex', `[0]trim=${start}:${end},setpts=PTS-STARTPTS${faster(part, media)}`],
    ...['-fps_mode', 'passthrough', '-enc_time_base', `1:${scale}`, '-video_track_timescale', String(scale)],
    ...['-c:v', 'libx264', '-preset', 'veryfast', ...asBefore(bits), ...threads, ...lookOf(media)],
    ...['-x264-params', `sps-id=${sets}:bframes=${delay}:b-pyramid=${delay > 2 ? 'normal' : 'none'}`],
  ]
  return desk.make('mp4', args)
}

function faster({ speed, icon }: Part, media: MediaStreams) {
  if (speed === 1) return ''
  const source = videoFacts(media)
  // Nothing is turned here: players do that.
  const turn = { 90: ',transpose=cclock', 180: ',hflip,vflip', 270: ',transpose=clock' }[turnOf(media)]
  return `,setpts=PTS/${speed},fps=${source.fps}${icon ? underIcon(source, 1, turn) : ''}`
}

/** What decoders and players are told of the picture has to stay as it is. */
function lookOf({ picture }: MediaStreams) {
  const { profile, level, pix_fmt, color_range, color_space, color_primaries, color_transfer } = picture!
  const colors = { pix_fmt, color_range, colorspace: color_space, color_primaries, color_trc: color_transfer }
  const told = Object.entries(colors).filter(([, value]) => value && value !== 'unknown')
  return [
    '-profile:v',
    profiles[profile],
    '-level',
    String(level / 10),
    ...told.flatMap(([name, value]) => [`-${name}`, value]),
  ]
}
