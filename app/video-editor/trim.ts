/** Moves the beginning or the end of an item. */
import { isTrimmed, type TrackItem, type TrackLineData } from './project'
import { createSnap } from './snap'
import { editorFrameRate } from './time'
import { frameToPixel } from './zoom'

/** How far an item without a next one can reach, unless the film is longer. */
const oneHour = 3600 * editorFrameRate

interface View {
  trackScale: number
  /** Frames. */
  length: number
}

/**
 * Takes hold of one edge. The answer moves it by so many pixels from where it was, and tells to which lines it is near.
 * An item grows only over what its source still has, and never over its neighbours.
 */
export function startTrim(
  lines: TrackLineData[],
  item: TrackItem,
  edge: 'start' | 'end',
  { trackScale, length }: View,
) {
  const { list } = lines.find(({ list }) => list.includes(item))!
  const place = list.indexOf(item)
  const { start, end } = item
  const { offsetL, offsetR } = isTrimmed(item) ? item : { offsetL: Infinity, offsetR: Infinity }
  const [least, greatest] =
    edge === 'start'
      ? [Math.max(list[place - 1]?.end ?? 0, start - offsetL), end - 1]
      : [start + 1, Math.min(list[place + 1]?.start ?? Math.max(oneHour, length), end + offsetR)]
  const snapsNear = createSnap(lines, item, trackScale)
  const from = item[edge]

  return (pixels: number, playHead: number) => {
    const snaps = snapsNear(frameToPixel(trackScale, from) + pixels, playHead)
    const wanted = snaps[0]?.frame ?? from + Math.ceil(pixels / frameToPixel(trackScale, 1) - 0.5)
    item[edge] = Math.max(least, Math.min(greatest, wanted))
    if (!isTrimmed(item)) item.frameCount = item.end - item.start
    else if (edge === 'start') item.offsetL = offsetL + item.start - start
    else item.offsetR = offsetR - item.end + end
    return snaps
  }
}
