/** Editing a list of segments beside the recording that they come from: what subtitles and cuts have in common. */
import { computed, reactive, ref, shallowReactive, shallowRef, toRaw, triggerRef, type Ref } from 'vue'
import { join, type Segment } from './segments'

export type SegmentEditor<T extends Segment = Segment> = ReturnType<typeof createSegmentEditor<T>>

/**
 * There may be tens of thousands of segments. So each row watches its own, and who reads them all reads them unwatched,
 * with `toRaw`: every change makes known that the list has changed.
 */
export function createSegmentEditor<T extends Segment>() {
  const segments = shallowRef<T[]>([])
  const selected = ref(new Set()) as Ref<Set<T>>
  const media = shallowRef<HTMLMediaElement | null>(null)
  /** Where the recording plays, in milliseconds; -1 until it is touched. */
  const time = ref(-1)
  const current = computed(() =>
    segments.value.find(segment => {
      const { start, end } = toRaw(segment)
      return start <= time.value && time.value < end + 1
    }),
  )

  const read = () => void (time.value = (media.value?.currentTime ?? 0) * 1000)
  function follow() {
    if (!media.value) return
    read()
    if (!media.value.paused) requestAnimationFrame(follow)
  }

  /** Those between the first and the last selected one, or nothing when not all of them are selected. */
  function selectedRun() {
    const places = segments.value.flatMap((segment, place) => (selected.value.has(segment) ? [place] : []))
    const [first, last] = [places[0], places.at(-1)!]
    return last - first === places.length - 1 ? segments.value.slice(first, last + 1) : undefined
  }

  return reactive({
    segments,
    selected,
    time,
    current,

    open(list: T[]) {
      segments.value = list.map(shallowReactive) as T[]
      selected.value = new Set()
      time.value = -1
    },

    /** Replaces the list. Segments that are still in it stay selected. */
    keep(list: T[]) {
      segments.value = list
      selected.value = new Set(list.filter(segment => selected.value.has(segment)))
    },

    /** The player of the recording, while it is shown. */
    attach(player: HTMLMediaElement | null | undefined) {
      if (!player || player === media.value) return
      media.value = player
      player.addEventListener('play', follow)
      player.addEventListener('timeupdate', read)
    },
    seek(ms: number) {
      if (!media.value) return
      media.value.currentTime = ms / 1000
      time.value = ms
    },
    /** From its beginning. */
    play(segment: T) {
      this.seek(segment.start)
      // What cannot be played stays silent.
      media.value?.play().catch(() => {})
    },
    /** Answers whether it has played. */
    pause() {
      const hasPlayed = !!media.value && !media.value.paused
      media.value?.pause()
      return hasPlayed
    },

    change(segment: T, fields: Partial<T>) {
      Object.assign(segment, fields)
      triggerRef(segments)
    },
    toggle(segment: T) {
      if (!selected.value.delete(segment)) selected.value.add(segment)
    },

    mergeToPrevious(segment: T) {
      const place = segments.value.indexOf(segment)
      if (place < 1) return
      join(segments.value[place - 1], segment)
      selected.value.delete(segment)
      segments.value = segments.value.toSpliced(place, 1)
    },
    /** Answers false when the selected ones do not follow one another. `merge` says what the joined one holds. */
    mergeSelected(merge: (run: T[]) => Partial<T>) {
      const run = selectedRun()
      if (!run) return false
      const joined = shallowReactive({ ...run[0], end: Math.max(...run.map(({ end }) => end)), ...merge(run) })
      segments.value = segments.value.toSpliced(segments.value.indexOf(run[0]), run.length, joined)
      selected.value.clear()
      return true
    },

    /** Where the recording plays. Answers false when that is the very edge of a segment. */
    split(more: Partial<T> = {}) {
      const segment = current.value
      const start = Math.floor(time.value)
      if (!segment || start <= segment.start + 1 || start >= segment.end) return false
      const behind = shallowReactive({ ...segment, ...more, start })
      segment.end = start - 1
      // Another sentence may have begun before.
      segments.value = [...segments.value, behind].sort((one, other) => one.start - other.start)
      return true
    },
  })
}
