/** The files that a task names, brought to the machine that works on it. */
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { recordOf } from '../../contract/data'
import { filesToSend, readFields } from '../../contract/form-field'
import { modelFunctions, type ModelFunctionName } from './functions'

/**
 * Answers the task with the files that somebody has chosen for it replaced by what `upload` gives for each, which also
 * hears the input's name. Those are the function's own files and the ones of the form `definitions`. No other text is
 * taken for a file, whatever it names.
 */
export async function uploadFiles(
  name: ModelFunctionName,
  modelConfig: Record<string, any>,
  definitions: unknown,
  upload: (path: string, input: string) => Promise<string>,
): Promise<Record<string, any>> {
  const known = new Map<string, string>()
  async function send(value: unknown, input: string): Promise<unknown> {
    if (Array.isArray(value)) return inTurn(value, one => send(one, input))
    if (typeof value !== 'string' || !(await isFile(value))) return value
    if (!known.has(value)) known.set(value, await upload(value, input))
    return known.get(value)
  }
  const sendAll = async (files: Record<string, unknown>) =>
    Object.fromEntries(await inTurn(Object.entries(files), async ([input, value]) => [input, await send(value, input)]))

  const inputs: string[] = modelFunctions[name].files
  const own = inputs.filter(input => input in modelConfig).map(input => [input, modelConfig[input]])
  const sent = { ...modelConfig, ...(await sendAll(Object.fromEntries(own))) }
  if (!('param' in modelConfig)) return sent
  const param = recordOf(modelConfig.param)
  return { ...sent, param: { ...param, _: undefined, ...(await sendAll(filesToSend(param, readFields(definitions)))) } }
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
