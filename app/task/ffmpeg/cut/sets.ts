/**
 * An H.264 film begins with sets of parameters, which its pictures call by number. One that is joined of two kinds of
 * pictures needs the sets of both, under different numbers.
 */

interface Sets {
  sequence: Uint8Array[]
  picture: Uint8Array[]
}

/** The boxes around the sets in an mp4 file that ffmpeg has written, each with the bytes before what it holds. */
const boxes = { moov: 8, trak: 8, mdia: 8, minf: 8, stbl: 8, stsd: 16, avc1: 86, avcC: 8 }

/** Before the sets there are the version, the profile, the level, and how long the lengths of pictures are. */
const fixed = 5

function openBoxes(file: Uint8Array) {
  const view = new DataView(file.buffer, file.byteOffset)
  const nameAt = (at: number) => String.fromCharCode(...file.subarray(at + 4, at + 8))
  let at = 0
  const places = Object.entries(boxes).map(([name, before]) => {
    while (nameAt(at) !== name) at += view.getUint32(at)
    const place = at
    at += before
    return place
  })
  return { places, begin: at + fixed, end: places.at(-1)! + view.getUint32(places.at(-1)!) }
}

/** Also what follows them. */
function parse(file: Uint8Array) {
  const { places, begin, end } = openBoxes(file)
  let at = begin
  const read = (count: number) =>
    Array.from({ length: count }, () => {
      const length = file[at] * 256 + file[at + 1]
      return file.subarray(at + 2, (at += 2 + length))
    })
  const sets: Sets = { sequence: read(file[at++] & 31), picture: read(file[at++]) }
  return { sets, places, begin, after: file.subarray(at, end), end }
}

export const readSets = (file: Uint8Array) => parse(file).sets

/** The same file with more sets. */
export function addSets(file: Uint8Array, more: Sets) {
  const { sets, places, begin, after, end } = parse(file)
  const list = (all: Uint8Array[]) => all.flatMap(set => [set.length >> 8, set.length & 255, ...set])
  const sequence = [...sets.sequence, ...more.sequence]
  const picture = [...sets.picture, ...more.picture]
  const written = [0xe0 | sequence.length, ...list(sequence), picture.length, ...list(picture)]
  const longer = Uint8Array.from([...file.subarray(0, begin), ...written, ...after, ...file.subarray(end)])
  const view = new DataView(longer.buffer)
  for (const place of places) view.setUint32(place, view.getUint32(place) + longer.length - file.length)
  return longer
}

/** One that none of the sets has, if there is any. */
export function freeNumber({ sequence, picture }: Sets) {
  const taken = new Set([...sequence.map(set => numberAt(set, 4)), ...picture.map(set => numberAt(set, 1))])
  return Array.from({ length: 31 }, (_, place) => 31 - place).find(number => !taken.has(number))
}

/** It is written with as many zeros before its first 1 as there are digits behind that, and one too high. */
function numberAt(set: Uint8Array, at: number) {
  const digits = (set[at] << 16) | (set[at + 1] << 8) | set[at + 2]
  const zeros = Math.clz32(digits) - 8
  return (digits >> (23 - 2 * zeros)) - 1
}
