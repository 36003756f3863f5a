/** Stretches of a video, as the user has marked them. */

export interface Range {
  startMs: number
  endMs: number
}

export const aRange: Range = { startMs: 0, endMs: 1000 }

/** In their order, without what lies behind the end; those that overlap are one. */
export function joinRanges(times: Range[], end: number) {
  const joined: Range[] = []
  for (const { startMs, endMs } of [...times].sort((one, other) => one.startMs - other.startMs)) {
    const last = joined.at(-1)
    const range = { startMs: Math.max(0, startMs), endMs: Math.min(endMs, end) }
    if (last && range.startMs <= last.endMs) last.endMs = Math.max(last.endMs, range.endMs)
    else if (range.startMs < range.endMs) joined.push(range)
  }
  return joined
}

export function rangesBetween(ranges: Range[], end: number) {
  const edges = [0, ...ranges.flatMap(({ startMs, endMs }) => [startMs, endMs]), end]
  const between: Range[] = []
  for (let i = 0; i < edges.length; i += 2)
    if (edges[i] < edges[i + 1]) between.push({ startMs: edges[i], endMs: edges[i + 1] })
  return between
}
