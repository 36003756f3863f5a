/** Saved recordings whose voice a model imitates. */
import { translate, type TextKey } from '../lang'
import { DataStorageService, type DataStorageRecord } from '../lib/dataStorage'
import { titleToFileName } from '../lib/file'

export type SoundPromptRecord = DataStorageRecord & { content: { url: string; promptText: string } }

const biz = 'SoundPrompt'
/** Seconds that models need to know a voice. */
const shortest = 6
const longest = 20

export const listSoundPrompts = async () => (await DataStorageService.list(biz)) as SoundPromptRecord[]

interface NewSoundPrompt {
  name: string
  promptText: string
  /** Of the recording, in seconds; null while there is none. */
  duration: number | null
}

/** Answers what is still to be done before the recording can be saved. */
export async function findObstacle({ name, promptText, duration }: NewSoundPrompt): Promise<TextKey | null> {
  if (!name) return 'hint.inputName'
  if (duration === null) return 'hint.recordVoice'
  if (!promptText) return 'hint.inputRefText'
  if (await DataStorageService.getByTitle(biz, name)) return 'error.nameDuplicate'
  return duration < shortest || duration > longest ? 'voice.refAudioGuide2' : null
}

export const addSoundPrompt = (title: string, content: SoundPromptRecord['content']) =>
  DataStorageService.add(biz, { title, content })

/** Saves the recording as a file of the user; answers null when the user cancels. */
export async function exportSoundPrompt({ title, content }: SoundPromptRecord) {
  const target = await $mapi.file.openSave({ defaultPath: titleToFileName(title ?? '', content.url) })
  if (!target) return null
  // The dialog has asked whether another file may go.
  await $mapi.file.copy(content.url, target, { overwrite: true })
  return translate('sound.exportSuccess')
}
