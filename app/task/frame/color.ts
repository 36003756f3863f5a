/** Colours as the user chooses them, and as videos hold them. */
import { toldBt709 } from '../ffmpeg/arguments'

/** The filter that brings RGB into a video; without it all colours shift. */
export const rgbToBt709 = `scale=out_color_matrix=bt709,${toldBt709}`

/** Red, green and blue of "#rgb" or "#rrggbb". Any other text gives nothing. */
export function colorLevels(text: string) {
  const digits = text.replace('#', '').trim()
  const all = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return /^[\da-f]{6}$/i.test(all) ? all.match(/../g)!.map(level => parseInt(level, 16)) : undefined
}

/** A colour with an opacity of its own, and one that is not understood, stay as they are. */
export function colorWithOpacity(color: string, opacity: number) {
  const levels = /^rgb\((\d+), *(\d+), *(\d+)\)$/.exec(color)?.slice(1) ?? (color.startsWith('#') && colorLevels(color))
  return levels ? `rgba(${levels.join(', ')}, ${opacity})` : color
}
