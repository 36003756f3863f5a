/*
 * Gives the Material Design icon path for each item type.
 */
import { mdiImageOutline, mdiMusicNote, mdiTextBoxOutline, mdiVideoOutline } from '@mdi/js'

export const itemIcons = {
  video: mdiVideoOutline,
  audio: mdiMusicNote,
  image: mdiImageOutline,
  text: mdiTextBoxOutline,
}
