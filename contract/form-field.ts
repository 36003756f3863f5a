/**
 * The fields of forms as packages, servers and the cloud define them. What a control of the page is given decides what
 * the page does, so only known members get through, each of its own type.
 */
import { isPlain, numberOf, recordOf, recordsOf, textOf, textsOf } from './data'
import type { FieldOption, ParamDefinition, Speaker } from './record'

const members: Record<string, (value: unknown) => unknown> = {
  placeholder: textOf,
  hint: textOf,
  tips: textOf,
  icon: textOf,
  required: Boolean,
  opt: textsOf,
  min: numberOf,
  max: numberOf,
  step: numberOf,
  extensions: textsOf,
  options: readOptions,
  sliderMarks: value => Object.fromEntries(Object.entries(recordOf(value)).map(([at, name]) => [at, textOf(name)])),
  speakers: readSpeakers,
  defaultValue: value => value,
  default: value => value,
}

export const readFields = (value: unknown): ParamDefinition[] =>
  recordsOf(value)
    .filter(({ name }) => textOf(name))
    .map(field => {
      const known = Object.keys(members).filter(member => field[member] != null)
      const name = textOf(field.name)
      return {
        title: textOf(field.title) || name,
        ...Object.fromEntries(known.map(member => [member, members[member](field[member])])),
        name,
        type: textOf(field.type) as ParamDefinition['type'],
      }
    })

function readOptions(value: unknown): FieldOption[] {
  return recordsOf(value)
    .filter(({ value }) => isPlain(value))
    .map(({ value, label, disabled }) => ({ value, label: textOf(label, String(value)), disabled: disabled === true }))
}

function readSpeakers(value: unknown): Speaker[] {
  return recordsOf(value)
    .filter(({ name }) => textOf(name))
    .map(({ name, title, langs, tags, cover, preview, param }) => ({
      name: textOf(name),
      title: textOf(title, textOf(name)),
      langs: textsOf(langs),
      tags: textsOf(tags),
      cover: textOf(cover),
      preview: textOf(preview),
      param: readFields(param),
    }))
}

export const isFileField = ({ type }: Pick<ParamDefinition, 'type'>) => type === 'file' || type === 'audio'

/**
 * The files that may go to a server on another machine, by field: only those that somebody has chosen. A form names their
 * fields under "_", since its other values may have come from that server. Without any name that begins with "_" the
 * values are from no form but from an outside program, which has chosen them all.
 */
export function filesToSend(values: Record<string, any>, fields: ParamDefinition[]): Record<string, any> {
  const isFromForm = Object.keys(values).some(name => name.startsWith('_'))
  const names = isFromForm ? Object.keys(recordOf(values._)) : fields.filter(isFileField).map(({ name }) => name)
  return Object.fromEntries(names.filter(name => name in values).map(name => [name, values[name]]))
}

/** The names of a server's functions: a list of them, or a record that says more of each. */
export const functionNames = (functions: unknown): string[] =>
  Array.isArray(functions) ? textsOf(functions) : Object.keys(recordOf(functions))
