import { translate } from '../../lang'
import { Dialog } from '../../lib/dialog'
import { FileUtil } from '../../lib/file'

/** Plays what the user wants to hear. A sound that cannot be played says why. */
export async function playAloud(audio: HTMLAudioElement) {
  try {
    await audio.play()
  } catch (error) {
    // Any other failure means that the sound was paused before it had begun.
    if ((error as Error).name !== 'NotSupportedError') return
    const isGone = audio.src.startsWith('file:') && !(await $mapi.file.exists(FileUtil.urlToPath(audio.src)))
    Dialog.tipError(translate(isGone ? 'error.fileNotFound' : 'error.noSound'))
  }
}
