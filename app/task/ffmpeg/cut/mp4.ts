/** The boxes of which an mp4 file consists. */

/** Goes from box to box, each with the bytes before what it holds, and tells where each lies, and what the last one holds. */
export function openBoxes(file: Uint8Array, boxes: Record<string, number>) {
  const view = new DataView(file.buffer, file.byteOffset)
  let at = 0
  const places = Object.entries(boxes).map(([name, before]) => {
    while (boxName(file, at) !== name) at += view.getUint32(at)
    const place = at
    at += before
    return place
  })
  return { places, begin: at, end: places.at(-1)! + view.getUint32(places.at(-1)!) }
}

/** Where the NAL units of the pictures begin, each with its length in four bytes, and where they end. */
export function* unitsOf(file: Uint8Array) {
  const view = new DataView(file.buffer, file.byteOffset)
  const { begin, end } = openBoxes(file, { mdat: 8 })
  for (let at = begin, next = at; at < end; at = next) {
    next = at + 4 + view.getUint32(at)
    yield { at, next }
  }
}

export const boxName = (file: Uint8Array, at: number) => String.fromCharCode(...file.subarray(at + 4, at + 8))
