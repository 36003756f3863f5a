/** The files that a task names, brought to the machine that works on it. */
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { recordOf } from '../../contract/data'
import type { ParamDefinition } from '../../contract/record'

/** Their values go as they are, even if a file of that name exists; so do texts that the user has typed into a form. */
const texts = ['type', 'text', 'prompt', 'promptText', 'comfyuiName']
const fileFields = ['file', 'audio']

/**
 * Answers the task with each file on this machine replaced by what `upload` gives for it, which also hears the input's
 * name. `fields` are those of the form that the parameters come from.
 */
export async function uploadFiles(
  modelConfig: Record<string, any>,
  fields: ParamDefinition[],
  upload: (path: string, input: string) => Promise<string>,
): Promise<Record<string, any>> {
  const known = new Map<string, Promise<string>>()
  const once = (path: string, input: string) => known.get(path) ?? known.set(path, upload(path, input)).get(path)!

  async function replace(value: unknown, input: string): Promise<unknown> {
    if (typeof value === 'string') return (await isFile(value)) ? once(value, input) : value
    if (Array.isArray(value)) return inTurn(value, one => replace(one, input))
    if (typeof value !== 'object' || value === null) return value
    return members(value, [])
  }
  const members = async (record: object, kept: string[]) =>
    Object.fromEntries(
      await inTurn(Object.entries(record), async ([name, value]) => [
        name,
        kept.includes(name) || name.startsWith('_') ? value : await replace(value, name),
      ]),
    )

  const typed = fields.filter(({ type }) => !fileFields.includes(type)).map(({ name }) => name)
  const sent = await members(modelConfig, [...texts, 'param'])
  if ('param' in sent) sent.param = await members(recordOf(sent.param), typed)
  return sent
}

/** One after another: large files side by side only slow each other down. */
async function inTurn<From, To>(list: From[], work: (item: From) => Promise<To>): Promise<To[]> {
  const done: To[] = []
  for (const item of list) done.push(await work(item))
  return done
}

const isFile = async (path: string) =>
  isAbsolute(path) &&
  stat(path).then(
    found => found.isFile(),
    () => false,
  )
