/** The values of a parameter form: how they begin, how they are filled, and what is given back. */
import { filesToSend } from '../../contract/form-field'
import type { ParamDefinition } from '../../contract/record'
import { ObjectUtil } from '../lib/object'

/**
 * Each value by its name; "_" and the name holds the field's title, "__" and the name the title of a chosen voice, "_"
 * alone the names of the fields whose files go to another machine. It is stored with the task, shown in its card, and sent
 * to the model as it is.
 */
export type ParamValues = Record<string, any>

export interface ParamField extends ParamDefinition {
  value: any
  /** The voice that the user has picked; the value is its name. */
  speaker?: { title: string }
}

export const newFields = (definitions: ParamDefinition[]): ParamField[] =>
  ObjectUtil.clone(definitions).map(field => ({ ...field, value: firstValue(field) }))

function firstValue({ type, opt, min, max, defaultValue }: ParamDefinition) {
  if (type !== 'inputNumber' || !opt?.includes('randomValue')) return defaultValue ?? null
  const from = min || 0
  return from + Math.floor(Math.random() * ((max || 1_000_000) - from + 1))
}

/** 0 and false are values too. */
const isFilled = (value: unknown) => value != null && value !== ''

export function fillFields(fields: ParamField[], values: ParamValues) {
  const files = filesToSend(values, fields)
  for (const field of fields) {
    const value = (field.isSent ? files : values)[field.name]
    field.value = isFilled(value) ? value : (field.defaultValue ?? null)
    delete field.speaker
  }
}

export const firstMissing = (fields: ParamField[]) => fields.find(field => field.required && !isFilled(field.value))

export function valuesOf(fields: ParamField[]): ParamValues {
  const values: ParamValues = {}
  for (const { name, title, type, value, speaker } of fields) {
    values[name] = value
    values[`_${name}`] = title
    if (type === 'speaker') values[`__${name}`] = speaker ? speaker.title : value
  }
  // These come last, so that no other field of such a name can take their place.
  const sent = fields.filter(({ isSent }) => isSent)
  for (const { name, value } of sent) values[name] = value
  return { ...values, _: sent.length ? Object.fromEntries(sent.map(({ name }) => [name, true])) : undefined }
}

/** What a task card says about the values. Long ones stand in a row of their own. */
export const describeValues = (values: ParamValues) =>
  Object.entries(values)
    .filter(([name]) => !name.startsWith('_'))
    .map(([name, value]) => ({
      name,
      label: values[`_${name}`] || name,
      text: print(values[`__${name}`] || value),
      isLong: typeof value === 'string' && (value.length > 20 || value.includes('\n')),
    }))

function print(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(print).join(',')}]`
  return typeof value === 'object' && value ? JSON.stringify(value) : String(value)
}
