/**
 * The encoder of H.265 gives its parameter sets the number 0, as phones do. To stand beside theirs in one film they need
 * others.
 */
import { unitsOf } from './mp4'
import { readSets, withSets } from './sets'

const [sequenceNumber, pictureNumber] = [15, 30]

/**
 * The Exp-Golomb code of 0 is one bit long, that of 15 to 30 has nine. As that is a whole byte more, nothing behind has to
 * move by bits.
 */
function setNumber(unit: Uint8Array, bit: number, number: number) {
  const [at, left] = [bit >> 3, 7 - (bit & 7)]
  const old = unit[at]
  const bits = ((old >> (left + 1)) << (left + 9)) | ((number + 1) << left) | (old & ((1 << left) - 1))
  return Uint8Array.of(...unit.subarray(0, at), bits >> 8, bits & 255, ...unit.subarray(at + 1))
}

const renumberVideo = (set: Uint8Array) => set.map((byte, place) => (place === 2 ? byte | (sequenceNumber << 4) : byte))

function renumberSequence(set: Uint8Array) {
  let at = 15
  // Emulation prevention bytes, a 3 behind two zeros each, do not count.
  for (let place = 4; place < at; place++) if (set[place] === 3 && !set[place - 1] && !set[place - 2]) at++
  return setNumber(renumberVideo(set), 8 * at, sequenceNumber)
}

const renumberPicture = (set: Uint8Array) => setNumber(setNumber(set, 17, sequenceNumber), 16, pictureNumber)

/** Types of NAL units. */
const [lastSlice, accessUnitDelimiter] = [31, 35]
/** The standard's cabac_zero_words, which mean nothing at the end of a slice. */
const padding = [0, 0, 3, 0, 0, 3]

/**
 * Takes an mp4 file with nothing but a picture, as ffmpeg writes it. In it each frame begins with an access unit delimiter,
 * which nobody needs: its seven bytes are room for the longer number, so that all frames keep their places in the file.
 */
export function renumber(file: Uint8Array) {
  const made = file.slice()
  const lengths = new DataView(made.buffer)
  let to = 0
  const put = (bytes: ArrayLike<number>) => {
    made.set(bytes, to)
    to += bytes.length
  }
  for (const { at, next } of unitsOf(file)) {
    to ||= at
    const type = file[at + 4] >> 1
    if (type === accessUnitDelimiter) continue
    if (type > lastSlice) {
      put(file.subarray(at, next))
      continue
    }
    lengths.setUint32(to, next - at - 4 + 7)
    to += 4
    put(setNumber(file.subarray(at + 4, at + 7), type < 16 ? 17 : 18, pictureNumber))
    put(file.subarray(at + 7, next))
    put(padding)
  }
  const renumbered = [renumberVideo, renumberSequence, renumberPicture]
  const sets = readSets(file).map((list, kind) => list.map(set => renumbered[kind](set)))
  return withSets(made, sets)
}
