/** What is heard while the preview plays: each video and each sound under the play head has its own audio element. */
import { VideoClipDecoder } from '../decoder/VideoClipDecoder'
import { isTrimmed, type TrackItem } from '../project'
import { editorFrameRate } from '../time'

/** Seconds that a sound may be away from its picture. Each correction is heard. */
const tolerance = 0.3

export function createSounds() {
  const elements = new Map<string, Promise<HTMLAudioElement | null>>()
  let playing = new Set<string>()

  async function open(item: TrackItem) {
    const address =
      item.type === 'video' ? await (await VideoClipDecoder.get(item.source.id!))?.sound() : item.source.url
    return address ? new Audio(address) : null
  }

  async function follow(item: TrackItem, frame: number) {
    if (!elements.has(item.id)) elements.set(item.id, open(item))
    const element = await elements.get(item.id)!.catch(() => null)
    if (!element || !playing.has(item.id)) return void element?.pause()
    const time = (frame - item.start + (isTrimmed(item) ? item.offsetL : 0)) / editorFrameRate
    if (element.paused || Math.abs(element.currentTime - time) > tolerance) element.currentTime = time
    // What cannot be played stays silent.
    if (element.paused) await element.play().catch(() => {})
  }

  function play(items: TrackItem[], frame: number) {
    const heard = items.filter(isTrimmed)
    const left = [...playing].filter(id => !heard.some(item => item.id === id))
    playing = new Set(heard.map(({ id }) => id))
    for (const id of left) void elements.get(id)?.then(element => element?.pause())
    for (const item of heard) void follow(item, frame)
  }

  return {
    /** Call it at every frame: a sound that runs already goes on, one that the play head has left ends. */
    play,
    pause: () => play([], 0),
  }
}
