/** The result of a general model, which may be anything, as groups of values that a page can show. */
import { recordOf } from '../../contract/data'
import { isWebAddress } from '../lib/file'
import type { ResultDefinition } from './form'

export interface ResultValue {
  kind: 'text' | 'image' | 'video' | 'audio' | 'file'
  value: string
}

export interface ResultGroup {
  title: string
  values: ResultValue[]
}

const extensions = {
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'svg'],
  video: ['mp4', 'webm', 'mov', 'mkv', 'avi', 'm4v', 'ogv'],
  audio: ['mp3', 'wav', 'flac', 'ogg', 'aac', 'm4a', 'wma', 'opus'],
}

/** Only a whole path or a web address names a file. */
const namesFile = (text: string) => isWebAddress(text) || /^(file:\/\/|[a-z]:[/\\]|\/)\S/i.test(text)

const asText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
const textValue = (value: unknown): ResultValue => ({ kind: 'text', value: asText(value) })

function readValue(value: unknown): ResultValue {
  const text = asText(value)
  if (!namesFile(text)) return textValue(text)
  const extension = $mapi.file.ext(text).toLowerCase()
  const [kind = 'file'] = Object.entries(extensions).find(([, known]) => known.includes(extension)) ?? []
  return { kind: kind as ResultValue['kind'], value: text }
}

/** With definitions only what they name; without, the files under `url` and `files`, the `text` and the `records`. */
export function readGeneralResult(result: Record<string, any>, definitions: ResultDefinition[] = []): ResultGroup[] {
  const valuesOf = (name: string) => [result[name]].flat().filter(value => value != null && value !== '')
  const groups = definitions.length
    ? definitions.map(({ name, title, type }) => {
        const values = valuesOf(name)
        const isText = type === 'text' && values.length > 0
        return { title, values: isText ? [textValue(values.map(asText).join('\n'))] : values.map(readValue) }
      })
    : [
        { title: '', values: [...new Set([...valuesOf('url'), ...valuesOf('files')])].map(readValue) },
        { title: '', values: valuesOf('text').map(textValue) },
        { title: '', values: valuesOf('records').map(record => textValue(recordOf(record).text || record)) },
      ]
  return groups.filter(({ values }) => values.length)
}
