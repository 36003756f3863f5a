/** What is dragged along the timeline holds fast to the edges of other items, and to the play head. */
import { allItems } from './lines'
import type { TrackItem, TrackLineData } from './project'
import { frameToPixel } from './zoom'

/** A line to hold to, in pixels of the timeline. */
export interface Snap {
  position: number
  frame: number
}

const reach = 10

/** Answers which of them a position is near to, the nearest first. */
export function createSnap(lines: TrackLineData[], dragged: TrackItem, trackScale: number) {
  const at = (frame: number): Snap => ({ frame, position: frameToPixel(trackScale, frame) })
  const edges = allItems(lines)
    .filter(item => item !== dragged)
    .flatMap(({ start, end }) => [at(start), at(end)])
  return (position: number, playHead: number) => {
    const distance = (snap: Snap) => Math.abs(snap.position - position)
    return [...edges, at(playHead)]
      .filter(snap => distance(snap) <= reach)
      .sort((one, other) => distance(one) - distance(other))
  }
}
