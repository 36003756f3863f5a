/** Where a film lies that nobody has arranged: in its own shape, in the middle of nine tenths of the output. */
import { watch } from 'vue'
import { evenSize } from '../../../app/task/ffmpeg/arguments'
import { glanceAt, videoFacts } from '../../../app/task/ffmpeg/probe'
import { fitRect } from '../../../app/task/frame/background'
import { usualLayout, type BackgroundLayout } from './runner'

type Area = Pick<BackgroundLayout, 'videoX' | 'videoY' | 'videoWidth' | 'videoHeight'>
const names: (keyof Area)[] = ['videoX', 'videoY', 'videoWidth', 'videoHeight']

/** Without a film that can be read it is all of them. */
export async function areaFor(
  video: string | undefined,
  { outputWidth, outputHeight }: Pick<BackgroundLayout, 'outputWidth' | 'outputHeight'>,
): Promise<Area> {
  const room = { width: outputWidth * 0.9, height: outputHeight * 0.9 }
  const told = video ? glanceAt(video).then(videoFacts) : Promise.resolve(room)
  const film = await told.catch(() => room)
  const { width, height } = fitRect(film, room, 'contain')
  // Of each side an even half, so that the edges are even, too: two pixels share their colour.
  const [across, down] = [width, height].map(side => evenSize(side / 2))
  return {
    videoX: Math.round(outputWidth / 2) - across,
    videoY: Math.round(outputHeight / 2) - down,
    videoWidth: 2 * across,
    videoHeight: 2 * down,
  }
}

/** Gives each film that is chosen its area in each output, until the layout gets another one by hand. */
export function useFilmArea(layout: BackgroundLayout, video: () => string | undefined) {
  let given: Area | null = usualLayout
  let work = Promise.resolve()

  const isUntouched = () => names.every(name => layout[name] === given?.[name])
  async function arrange(isLatest: () => boolean) {
    const area = await areaFor(video(), layout)
    if (isLatest() && isUntouched()) Object.assign(layout, (given = area))
  }
  watch([video, () => layout.outputWidth, () => layout.outputHeight], (_new, _old, onCleanup) => {
    let isLatest = true
    onCleanup(() => (isLatest = false))
    work = arrange(() => isLatest)
  })

  return {
    /** Resolves once the film that was chosen last has its area. */
    arranged: () => work,
    /** An area among values that a program has set stays, even if it is the usual one. */
    keep(values: Record<string, unknown>) {
      if (names.some(name => values[name] !== undefined)) given = null
    },
  }
}
