/** What a user reads of a failure, whether it has just happened or stands in the record of a task. */
import { faultText } from '../../contract/fault'
import { translate, translateStored, type TextKey } from '../lang'

/** Names that stand anywhere in a text, as in "Copy.FileNotFound - /a/b.mp4". A number behind one, as in ":404", is kept. */
const names: [name: string, key: TextKey][] = [
  ['FileAlreadyExists', 'error.fileExists'],
  ['FileNotFound', 'error.fileNotFound'],
  ['ProcessTimeout', 'error.processTimeout'],
  ['RequestError', 'error.requestError'],
  ['ServerNotRunning', 'error.modelServiceNotRunning'],
  ['AnswerTooLong', 'error.answerTooLong'],
  ['ENOSPC', 'error.diskFull'],
  ['No space left on device', 'error.diskFull'],
  ['database or disk is full', 'error.diskFull'],
]

/** Calls of these name the function that lacks its server. */
const modelCalls = ['SoundGenerate', 'SoundAsr', 'TextToImage', 'ImageToImage', 'TextToVideo', 'ImageToVideo']

/** Texts of our own, with which the whole begins. Whatever a model says in other words is shown as it said it. */
const beginnings: [text: string, key: TextKey][] = [
  ['UserCancel', 'task.cancelled'],
  ['ServerFileNotFound', 'error.modelServerGone'],
  ['ServerNotFound', 'error.modelServerGone'],
  ['VoiceServerNotFound', 'error.modelServerGone'],
  ['server not found', 'error.modelServerGone'],
  ...modelCalls.map((name): [string, TextKey] => [`${name} server not found`, 'error.modelServerGone']),
  ['ServerEntryNotFound', 'error.modelEntry'],
  ['StatusError', 'error.modelChanging'],
  ['comfyui server start timeout', 'error.modelStartTimeout'],
  ['MethodNotFound', 'error.modelLacksFunction'],
  ['SynthesizeBusy', 'error.modelBusy'],
  ['SynthesizeEmptyResult', 'error.soundGenerateResultEmpty'],
  ['SynthesizeFailed', 'error.runFailedCheckLog'],
  ['AudioFileEmpty', 'error.audioFileNotExists'],
  ['HubSave.FilePathEmpty', 'error.noResultFile'],
  ['The page process has ended', 'error.interrupted'],
  ['RecordNotFound', 'error.recordNotFound'],
  ['record not found', 'error.recordNotFound'],
  ['SecretsLocked', 'error.secretsLocked'],
  ['SecretsUnreadable', 'error.secretsUnreadable'],
  ['DownloadError', 'error.downloadFailed'],
  ['Could not retrieve video info', 'error.noPicture'],
  ['Invalid video info data', 'error.noPicture'],
  ['Incomplete video', 'error.incompleteVideo'],
  ['Could not retrieve audio info', 'error.noSound'],
  ['Invalid audio info data', 'error.noSound'],
  ['No segments to process', 'error.noSegmentSelected'],
  ['Failed to initialize image clip', 'error.backgroundImageLoadFailed'],
  ['No subtitles content', 'error.noSubtitles'],
  ['Unknown character set', 'error.noSubtitles'],
]

/** Of the cloud. Of a model server more stands behind it: what that has answered. */
const noAnswer = 'ResponseError'

/** What the system says of a file that it cannot read or write. */
const systemTexts: Record<string, TextKey> = {
  EACCES: 'error.fileNotAllowed',
  EPERM: 'error.fileNotAllowed',
  EIO: 'error.fileNotAllowed',
  ENOTCONN: 'error.fileNotAllowed',
  EROFS: 'error.diskReadOnly',
  EDQUOT: 'error.diskFull',
  EFBIG: 'error.fileTooLarge',
  ENOENT: 'error.fileNotFound',
  EISDIR: 'error.fileIsFolder',
  EEXIST: 'error.folderIsFile',
}

/** What a page shows, also of a failure that is stored. */
export const shownError = (error: unknown) => translateStored(taskErrorMessage(error))

/** What is stored of a failure. */
export function taskErrorMessage(error: unknown): string {
  const said = error instanceof Error ? String(error) : faultText(error)
  const text = said.replace(/^(Error: )+/, '')
  if (text === noAnswer) return translate('error.noProperAnswer')
  // Our own text, which begins with words of the user. Those are no names of failures.
  if (text.startsWith('“')) return said
  return goneFile(text) ?? knownName(text) ?? knownBeginning(text) ?? systemFailure(text) ?? said
}

/** One that was asked for: whoever reads this may choose another. */
function goneFile(text: string) {
  const lastLine = text.slice(text.lastIndexOf('\n') + 1)
  const path = /\bFileNotFound: ([^]+)$/.exec(lastLine)?.[1]
  return path && translate('error.fileGone', { path })
}

function knownName(text: string) {
  for (const [name, key] of names) {
    const found = new RegExp(`\\b${name}\\b(?::(-?\\d+))?`).exec(text)
    if (found) return translate(key) + (found[1] ? `(${found[1]})` : '')
  }
}

function knownBeginning(text: string) {
  // Behind our text there may be what it is about, but no more words.
  const known = beginnings.find(([own]) => text.startsWith(own) && /^($|\s*[:(-])/.test(text.slice(own.length)))
  return known && translate(known[1])
}

/** Such as "EROFS: read-only file system, copyfile '/a.mp4' -> '/b/.x.part'". */
function systemFailure(text: string) {
  const [, code = '', from = '', to = from] = /^(E[A-Z]+): [^']*(?:'([^']*)')?(?: -> '([^']*)')?$/.exec(text) ?? []
  const key = systemTexts[code]
  // A file that is being written has a name for the time.
  const path = code === 'EISDIR' ? from : to.replace(/[/\\]\.\w+\.part$/, '')
  return key && translate(key, { path })
}
