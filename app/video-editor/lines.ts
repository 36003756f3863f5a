/** Finds, places and removes items on the lines of the timeline. */
import type { TrackItem, TrackLineData } from './project'

interface Span {
  start: number
  end: number
}

export const allItems = (lines: TrackLineData[]) => lines.flatMap(({ list }) => list)

export const isShownAt = ({ start, end }: Span, frame: number) => start <= frame && frame <= end

/** In the order of the lines. Where one item ends and the next begins there are both. */
export const itemsAtFrame = (lines: TrackLineData[], frame: number, predicate: (item: TrackItem) => boolean) =>
  allItems(lines).filter(item => isShownAt(item, frame) && predicate(item))

/** While only texts are under the play head, nothing plays. */
export const isPlayableItem = ({ type }: TrackItem) => type !== 'text'

/** The place of a span among sorted items; nothing when one is in its way. */
export function freePlace(items: Span[], { start, end }: Span) {
  const place = items.filter(item => item.end <= start).length
  return place === items.length || end <= items[place].start ? place : undefined
}

/** Puts an item on the first line that has room for it, or on a new one: sound below all others, the rest above. */
export function placeItem(lines: TrackLineData[], item: TrackItem) {
  for (const line of lines) {
    const place = line.type === item.type ? freePlace(line.list, item) : undefined
    if (place !== undefined) return void line.list.splice(place, 0, item)
  }
  const line = { type: item.type, list: [item] }
  if (item.type === 'audio') lines.push(line)
  else lines.unshift(line)
}

/** A line that is left empty goes too, unless it is a main one beside others. */
export function removeItem(lines: TrackLineData[], id: string) {
  const line = lines.find(({ list }) => list.some(item => item.id === id))
  if (!line) return
  line.list = line.list.filter(item => item.id !== id)
  if (!line.list.length && !line.main) lines.splice(lines.indexOf(line), 1)
  if (lines.length === 1 && !lines[0].list.length) lines.length = 0
}
