/** Looks for a new text, each as the colours of its letters, their outline and the ground. */
import type { TextLook } from '../project'

const looks = [
  ['#fff', '#000000'],
  ['#000000', '#ffffff'],
  ['#FFDE02', '#000000'],
  ['#fff', '#F57165'],
  ['#B7DCF6', '#000000'],
  ['#FFD9E8', '#FF619D'],
  ['#C0F1F5', '#1B81E7'],
  ['#DCE57E', '#2B6323'],
  ['#C1E8BF', '#027B88'],
  ['#fff', '#FF2570'],
  ['#AB4A37', '#ffffff'],
  ['#F9F3C4', '#4A4238'],
  ['#FFD9C6', '#A74F59'],
  ['#69F0AE', '#000000'],
  ['#fff', '#00A16C'],
  ['#0A0A15', '', '#fff'],
  ['#fff', '', '#000000'],
  ['#fff', '', '#EB6969'],
  ['#000', '', '#FFDE02'],
  ['#fff', '', '#00A16C'],
  ['#fff', '', '#2994D8'],
]

export const textPresets: Partial<TextLook>[] = looks.map(([fill, stroke, textBackgroundColor = '']) => ({
  fill,
  stroke,
  textBackgroundColor,
}))
