/** The usual sizes of videos, to choose from. */
import { translate } from '../lang'

const wide = {
  '4K': [3840, 2160],
  '1440P': [2560, 1440],
  '1080P': [1920, 1080],
  '720P': [1280, 720],
  '480P': [854, 480],
}

const squares = [1080, 720, 480]

/** Each size is its value: "1920x1080". */
export function sizeOptions() {
  const option = (name: string, width: number, height: number) => {
    const value = `${width}x${height}`
    return { value, label: `${name} (${value})` }
  }
  return [
    ...Object.entries(wide).flatMap(([name, [long, short]]) => [
      option(name, long, short),
      option(`${name} ${translate('app.presetPortrait')}`, short, long),
    ]),
    ...squares.map(side => option(`${translate('app.presetSquare')} ${side}`, side, side)),
  ]
}
