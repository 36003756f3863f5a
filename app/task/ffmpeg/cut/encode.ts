/** Encodes what of a film cannot be copied, in a way that lets it stand between copies of the rest. */
import { asBefore } from '../arguments'
import { turnOf, videoFacts, type MediaStreams } from '../probe'
import { readBytes, type Desk } from './desk'
import type { OpenFilm } from './film'
import { underIcon } from './icon'
import type { Part, Piece } from './plan'

export async function encodePiece(film: OpenFilm, media: MediaStreams, part: Part, piece: Piece, desk: Desk) {
  const { codec, times, starts, scale, bits } = film
  // Between two frames, so that rounding does no harm.
  const edge = (place: number) => (place ? (times[place - 1] + times[place]) / 2 - times[0] : 0)
  const begin = edge(starts.findLast(place => place <= piece.from)!)
  const [start, end] = [piece.from, piece.to].map(place => edge(place) - begin)
  const read = ['-noautorotate', '-ss', String(begin), '-t', String(end + 0.3), '-i', film.picture]
  // Several pieces are encoded side by side.
  const threads = piece.to - piece.from < 100 ? ['-threads', '2'] : []
  const args = [
    ...[...threads, ...read, ...(part.icon ? ['-ignore_loop', '0', '-i', part.icon] : [])],
    ...['-filter_complex', `[0]trim=${start}:${end},setpts=PTS-STARTPTS${faster(part, media)}`],
    ...['-fps_mode', 'passthrough', '-enc_time_base', `1:${scale}`, '-video_track_timescale', String(scale)],
    ...[...codec.encoder(film, media), '-preset', 'veryfast', ...asBefore(bits), ...threads, ...lookOf(film, media)],
  ]
  const file = await desk.make('mp4', args)
  if (codec.finish) await $mapi.file.writeBuffer(file, codec.finish(await readBytes(file)))
  return file
}

function faster({ speed, icon }: Part, media: MediaStreams) {
  if (speed === 1) return ''
  const source = videoFacts(media)
  // Nothing is turned here: players do that.
  const turn = { 90: ',transpose=cclock', 180: ',hflip,vflip', 270: ',transpose=clock' }[turnOf(media)]
  return `,setpts=PTS/${speed},fps=${source.fps}${icon ? underIcon(source, 1, turn) : ''}`
}

/** What decoders and players are told of the picture has to stay as it is. */
function lookOf({ codec }: OpenFilm, { picture }: MediaStreams) {
  const { profile, pix_fmt, color_range, color_space, color_primaries, color_transfer } = picture!
  const look = { pix_fmt, color_range, colorspace: color_space, color_primaries, color_trc: color_transfer }
  const told = Object.entries(look).filter(([, value]) => value && value !== 'unknown')
  return ['-profile:v', codec.profiles[profile], ...told.flatMap(([name, value]) => [`-${name}`, value])]
}
