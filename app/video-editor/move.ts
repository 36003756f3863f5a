/** Moves an item along its line, to another one, or to a new one. */
import { freePlace } from './lines'
import type { TrackItem, TrackLineData } from './project'
import { createSnap, type Snap } from './snap'
import { frameToPixel, pixelToFrame } from './zoom'

/** Pixels. */
const lineHeights = { video: 64, audio: 48, image: 24, text: 24 }
const lineMargin = 4
export const lineHeight = ({ type }: TrackLineData) => lineHeights[type]

/** How far the item is drawn from its place, and the lines to which its edges are near. */
export interface Movement {
  x: number
  y: number
  snaps: Snap[]
}

/** Takes hold of an item. Until it is dropped only its picture follows the pointer. */
export function startMove(lines: TrackLineData[], item: TrackItem, trackScale: number) {
  const snapsNear = createSnap(lines, item, trackScale)
  const [left, right] = [item.start, item.end].map(frame => frameToPixel(trackScale, frame))
  const length = item.end - item.start

  /** Where it would begin, and how it is drawn there. */
  function follow(x: number, playHead: number) {
    const [atStart, atEnd] = [snapsNear(left + x, playHead), snapsNear(right + x, playHead)]
    const away = (snap: Snap | undefined, edge: number) => (snap ? Math.abs(snap.position - edge - x) : Infinity)
    const holdsStart = away(atStart[0], left) < away(atEnd[0], right)
    const snap = holdsStart ? atStart[0] : atEnd[0]
    const start = snap ? snap.frame - (holdsStart ? 0 : length) : pixelToFrame(trackScale, left + x)
    return {
      start: Math.max(0, start),
      x: snap ? snap.position - (holdsStart ? left : right) : x,
      snaps: [...atStart, ...atEnd],
    }
  }

  return {
    move: (x: number, y: number, playHead: number): Movement => ({ ...follow(x, playHead), y }),

    drop(x: number, y: number, playHead: number) {
      const { start } = follow(x, playHead)
      const own = lines.findIndex(({ list }) => list.includes(item))
      const middle = lineMiddle(lines, own) + y
      const from = lines[own]
      from.list = from.list.filter(other => other !== item)
      Object.assign(item, { start, end: start + length })

      const line = lines.find((_, index) => Math.abs(middle - lineMiddle(lines, index)) <= lineHeight(lines[index]) / 2)
      const place = line?.type === item.type ? freePlace(line.list, item) : undefined
      if (place === undefined) {
        const above = lines.filter((_, index) => lineMiddle(lines, index) <= middle).length
        lines.splice(above, 0, { type: item.type, list: [item] })
      } else line!.list.splice(place, 0, item)
      if (!from.list.length && !from.main) lines.splice(lines.indexOf(from), 1)
    },
  }
}

/** Below the top of the first line. */
function lineMiddle(lines: TrackLineData[], index: number) {
  const above = lines.slice(0, index).reduce((sum, line) => sum + lineHeight(line) + 2 * lineMargin, 0)
  return above + lineHeight(lines[index]) / 2
}
