/**
 * A film begins with parameter sets (VPS, SPS and PPS), which its pictures call by number. One that is joined of two kinds
 * of pictures needs the sets of both, under different numbers.
 */
import { boxName, openBoxes, unitsOf } from './mp4'

/** A list for each kind of set. */
export type Sets = Uint8Array[][]

interface Reader {
  byte(): number
  list(count: number): Uint8Array[]
}

/** How they stand in the innermost box around them. */
interface Layout {
  box: string
  /** Bytes before them. */
  before: number
  read(reader: Reader): Sets
  write(sets: Sets): number[]
}

const written = (list: Uint8Array[]) => list.flatMap(set => [set.length >> 8, set.length & 255, ...set])

const layouts: Record<string, Layout> = {
  avc1: {
    box: 'avcC',
    before: 13,
    read: ({ byte, list }) => [list(byte() & 31), list(byte())],
    write: ([sequence, picture]) => [
      ...[0xe0 | sequence.length, ...written(sequence)],
      ...[picture.length, ...written(picture)],
    ],
  },
  hvc1: {
    box: 'hvcC',
    before: 30,
    read({ byte, list }) {
      const kinds = Array.from({ length: byte() }, () => {
        byte()
        return list(byte() * 256 + byte())
      })
      return kinds.sort(([one], [other]) => one[0] - other[0])
    },
    write: sets => [sets.length, ...sets.flatMap(list => [0x80 | (list[0][0] >> 1), 0, list.length, ...written(list)])],
  },
}

const track = { moov: 8, trak: 8, mdia: 8, minf: 8, stbl: 8, stsd: 16 }

/** Of a file that ffmpeg has written. Also where they stand, and what follows them. */
function parse(file: Uint8Array) {
  const kind = boxName(file, openBoxes(file, track).begin)
  const { box, before, read, write } = layouts[kind]
  const { places, begin, end } = openBoxes(file, { ...track, [kind]: 86, [box]: before })
  let at = begin
  const byte = () => file[at++]
  const set = () => {
    const length = byte() * 256 + byte()
    return file.subarray(at, (at += length))
  }
  const sets = read({ byte, list: count => Array.from({ length: count }, set) })
  return { sets, write, places, begin, after: file.subarray(at, end), end }
}

export const readSets = (file: Uint8Array) => parse(file).sets

/** Whether an H.264 picture in the file brings a sequence parameter set. */
export const bringsSets = (file: Uint8Array) => [...unitsOf(file)].some(({ at }) => (file[at + 4] & 31) === 7)

/** The same file with others. */
export function withSets(file: Uint8Array, sets: Sets) {
  const { write, places, begin, after, end } = parse(file)
  const parts = [file.subarray(0, begin), write(sets), after, file.subarray(end)]
  const changed = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    changed.set(part, at)
    at += part.length
  }
  const view = new DataView(changed.buffer)
  for (const place of places) view.setUint32(place, view.getUint32(place) + changed.length - file.length)
  return changed
}

/** Those of both, each once. */
export const joinSets = (sets: Sets, more: Sets): Sets =>
  sets.map((list, kind) => [...new Map([...list, ...(more[kind] ?? [])].map(set => [String(set), set])).values()])

/** One that none of the sets of an H.264 film has: its SPS tell theirs behind four bytes, its PPS behind one. */
export function freeNumber([sequence, picture]: Sets) {
  const taken = new Set([...sequence.map(set => numberAt(set, 4)), ...picture.map(set => numberAt(set, 1))])
  return Array.from({ length: 31 }, (_, place) => 31 - place).find(number => !taken.has(number))
}

/**
 * How many pictures a decoder of an H.264 film keeps for others that need them, by its SPS. One that has to keep more or
 * fewer from some picture on may lose those that it has not shown yet. 0 where that is told behind scaling matrices.
 */
export function picturesKept(set: Uint8Array) {
  const { code, flag } = codesIn(set, 4)
  const skip = (count: number) => Array.from({ length: count }, code)
  skip(1)
  const isHigh = set[1] === 100
  if (isHigh) skip(3)
  if (isHigh && (flag(), flag())) return 0
  skip(1)
  const order = code()
  if (order === 0) skip(1)
  if (order === 1) {
    flag()
    skip(2)
    skip(code())
  }
  return code()
}

const numberAt = (set: Uint8Array, at: number) => codesIn(set, at).code()

/** Reads a parameter set from a byte on, without its emulation prevention bytes. */
function codesIn(set: Uint8Array, from: number) {
  const bytes = [...set].filter((byte, place) => byte !== 3 || place < 2 || set[place - 1] || set[place - 2])
  const bits = bytes.map(byte => byte.toString(2).padStart(8, '0')).join('')
  let at = 8 * from
  return {
    flag: () => bits[at++] === '1',
    /** An Exp-Golomb code: as many zeros before its first 1 as there are digits behind that, and one too high. */
    code() {
      const digits = bits.indexOf('1', at)
      const end = 2 * digits - at + 1
      at = end
      return parseInt(bits.slice(digits, end), 2) - 1
    },
  }
}
