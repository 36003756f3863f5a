/** What fills the room that a picture leaves in its new size. */
import type { TextKey } from '../../../app/lang'

export const fillModes: Record<string, TextKey> = {
  black: 'common.blackFill',
  blur: 'common.blurFill',
  crop: 'common.cropFill',
  stretch: 'common.stretchFill',
}
