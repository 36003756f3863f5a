/** Where a film lies that nobody has arranged: in its own shape, as large as the usual area allows. */
import { watch } from 'vue'
import { evenSize } from '../../../app/task/ffmpeg/arguments'
import { probeMedia, videoFacts } from '../../../app/task/ffmpeg/probe'
import { fitRect } from '../../../app/task/frame/background'
import { usualLayout, type BackgroundLayout } from './runner'

const { outputWidth, outputHeight, videoX, videoY, videoWidth, videoHeight } = usualLayout
const usualArea = { videoX, videoY, videoWidth, videoHeight }
type Area = typeof usualArea
const names = Object.keys(usualArea) as (keyof Area)[]

/** A film that cannot be read gets all of the usual area. */
export async function areaFor(video: string): Promise<Area> {
  const film = await probeMedia(video)
    .then(videoFacts)
    .catch(() => null)
  if (!film) return usualArea
  const { width, height } = fitRect(film, { width: videoWidth, height: videoHeight }, 'contain')
  // Of each side an even half, so that the edges are even, too: two pixels share their colour.
  const [across, down] = [width, height].map(side => evenSize(side / 2))
  return {
    videoX: outputWidth / 2 - across,
    videoY: outputHeight / 2 - down,
    videoWidth: 2 * across,
    videoHeight: 2 * down,
  }
}

/** Gives each film that is chosen its area, until the layout gets another one by hand. */
export function useFilmArea(layout: BackgroundLayout, video: () => string | undefined) {
  let given: Area | null = usualArea
  let work = Promise.resolve()

  async function arrange(path?: string) {
    const area = path ? await areaFor(path) : usualArea
    if (path !== video() || !names.every(name => layout[name] === given?.[name])) return
    Object.assign(layout, (given = area))
  }
  watch(video, path => void (work = arrange(path)))

  return {
    /** Resolves once the film that was chosen last has its area. */
    arranged: () => work,
    /** An area among values that a program has set stays, even if it is the usual one. */
    keep(values: Record<string, unknown>) {
      if (names.some(name => values[name] !== undefined)) given = null
    },
  }
}
