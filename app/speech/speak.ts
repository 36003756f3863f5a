/** The step "SoundGenerate" of tasks that speak many texts with one voice. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { taskErrorMessage } from '../lib/error'
import { isGone } from '../lib/hub'
import { soundGenerateCall } from '../model/call'
import { neededServer } from '../model/server'
import type { SoundGenerateFormValue } from '../model/value'
import { retry, written } from '../task/defineRunner'
import type { Watch } from '../task/ffmpeg/run'
import { holdsText, type TaskRecord } from '../task/row'
import type { TaskRun } from '../task/run'
import { TaskService } from '../task/service'

export interface SpokenText {
  text: string
  /** Empty until the text is spoken. */
  audio: string
}

export interface Speech<Spoken extends SpokenText = SpokenText> {
  records: Spoken[]
}

interface SpeechStep {
  ask: { soundGenerate: SoundGenerateFormValue }
  record: TaskRecord
  watch: Required<Watch>
  change: TaskRun['change']
  writeText: TaskRun['writeText']
}

export const needsVoice = (bizId: number) => neededServer(bizId, 'soundGenerate')

export const audiosOf = ({ records }: Speech) => (records ?? []).map(({ audio }) => audio).filter(Boolean)

/** Signs alone, such as "♪" or "…", stay silent: many a voice fails with them. */
export const hasWords = ({ text }: { text: string }) => /[\p{L}\p{N}]/u.test(text)

export const isUnspoken = (one: SpokenText) => !one.audio && hasWords(one)

/** Speaks one text after the other, and keeps each at once: none is paid for twice. */
export async function speak(step: SpeechStep, texts: { text: string }[]) {
  const { ask, record, watch, change, writeText } = step
  const { id, biz } = record
  const whole = texts.map(({ text }) => text).join('\n')
  const writeRecords = (write: (records: SpokenText[]) => SpokenText[] | undefined) =>
    change(({ jobResult }) => {
      const records = write(jobResult.SoundGenerate.records ?? [])
      return records && { jobResult: { SoundGenerate: { records } } }
    })
  const audios = audiosOf(record.jobResult.SoundGenerate ?? {})
  const areGone = await Promise.all(audios.map(isGone))
  const lost = new Set(audios.filter((_, index) => areGone[index]))
  await writeRecords(records => {
    if (!records.length) return texts.map(one => ({ ...one, audio: '' }))
    if (lost.size) return records.map(one => (lost.has(one.audio) ? { ...one, audio: '' } : one))
  })

  let records: SpokenText[] = []
  for (;;) {
    watch.signal.throwIfAborted()
    let index = records.findIndex(isUnspoken)
    // The user may have changed a text. Only then, and at the end, all are read anew: those of a novel take long.
    if (index < 0 || !(await holdsText(id, textAt(index, records[index])))) {
      records = (await TaskService.get(id))!.jobResult.SoundGenerate.records
      index = records.findIndex(isUnspoken)
    }
    if (index < 0) {
      if (records.some(({ audio }) => audio)) return written
      throw new Fault(translate('error.speechNoText'))
    }
    const next = records[index]
    const spoken = await soundGenerateCall(biz, id, ask.soundGenerate, {}, next.text, { whole }).catch(error => {
      throw failureOf(next.text, error)
    })
    if (spoken.type === 'retry') return retry
    const audio = await $mapi.file.hubSave(spoken.url)
    const left = records.filter(isUnspoken).length
    const isIt = (one: SpokenText) => isUnspoken(one) && one.text === next.text
    const same = records.filter(isIt)
    // What is said several times is spoken once. Then, and when the user has changed something, the whole row is written.
    let isWanted =
      same.length === 1 && (await writeText({ place: placeOf(index, 'audio'), text: audio }, textAt(index, next)))
    if (!isWanted)
      await writeRecords(records => {
        isWanted = records.some(isIt)
        return records.map(one => (isIt(one) ? { ...one, audio } : one))
      })
    if (!isWanted) {
      await $mapi.file.deletes(audio)
      records = []
      continue
    }
    for (const one of same) one.audio = audio
    // What remains at the end is to put all together.
    watch.onProgress(1 - left / (records.length + 1))
  }
}

const placeOf = (index: number, field: keyof SpokenText) => `$.SoundGenerate.records[${index}].${field}`
const textAt = (index: number, { text }: SpokenText) => ({ place: placeOf(index, 'text'), text })

/** Among thousands of texts nobody finds the one that failed. After an interruption the task goes on by itself. */
function failureOf(text: string, error: unknown) {
  const reason = taskErrorMessage(error)
  return reason === translate('error.interrupted')
    ? error
    : new Fault(translate('error.textNotSpoken', { text, reason }))
}
