/** What a user reads when a task or a file operation fails. */
import { translate, type TextKey } from '../lang'

const texts: [name: string, key: TextKey][] = [
  ['ServerFileNotFound', 'error.modelServerGone'],
  ['ServerNotFound', 'error.modelServerGone'],
  ['server not found', 'error.modelServerGone'],
  ['SynthesizeBusy', 'error.modelBusy'],
  ['SynthesizeEmptyResult', 'error.soundGenerateResultEmpty'],
  ['SynthesizeFailed', 'error.runFailedCheckLog'],
  ['FileAlreadyExists', 'error.fileExists'],
  ['FileNotFound', 'error.fileNotFound'],
  ['ProcessTimeout', 'error.processTimeout'],
  ['RequestError', 'error.requestError'],
  ['ServerNotRunning', 'error.modelServiceNotRunning'],
  ['Could not retrieve video info', 'error.noPicture'],
  ['Invalid video info data', 'error.noPicture'],
  ['Could not retrieve audio info', 'error.noSound'],
  ['Invalid audio info data', 'error.noSound'],
  ['No segments to process', 'error.noSegmentSelected'],
  ['Failed to initialize image clip', 'error.backgroundImageLoadFailed'],
  ['No subtitles content', 'error.noSubtitles'],
]

/** The first known name in the text decides; a number behind it, as in "RequestError:404", is kept. */
export function taskErrorMessage(error: unknown): string {
  const text = String(error)
  const known = texts.find(([name]) => text.includes(name))
  if (!known) return text
  const [name, key] = known
  const number = new RegExp(`${name}:(-?\\d+)`).exec(text)?.[1]
  return translate(key) + (number ? `(${number})` : '')
}
