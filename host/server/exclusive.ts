/** A model server works for one call at a time; meanwhile others are told to ask again later. */
import { textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import type { ServerFunctionData, ServerFunctionResult } from '../../contract/record'
import { mainTranslate } from '../lang'
import { modelFunctions, type ModelFunctionName } from './functions'
import type { CallOption, ModelMethods } from './module'

export interface ModelCall {
  name: ModelFunctionName
  data: ServerFunctionData
  /** Seconds; 0 sets no limit. */
  timeout: number
  /** The field of the task's `result` in which a server notes its own number for the call. */
  taskIdResultKey: string
}

/** Node.js cannot wait longer. */
const longestTimeout = 2_147_483

/** One method for every model function. `run` does the call and gives the function's own result. */
export function exclusiveMethods(run: (call: ModelCall) => Promise<Record<string, any>>) {
  let busy = false

  async function call(given: ModelCall): Promise<ServerFunctionResult> {
    if (busy) return { code: 0, msg: 'ok', data: { type: 'retry', start: 0, end: 0, data: {} } }
    busy = true
    const start = Date.now()
    try {
      const result = await run(given)
      return { code: 0, msg: 'ok', data: { type: 'success', start, end: Date.now(), data: result } }
    } finally {
      busy = false
    }
  }

  const names = Object.keys(modelFunctions) as ModelFunctionName[]
  return Object.fromEntries(
    names.map(name => [
      name,
      (data: ServerFunctionData, { timeout = 86400, taskIdResultKey = 'taskId' }: CallOption = {}) =>
        call({ name, data, timeout: Math.min(timeout, longestTimeout), taskIdResultKey }),
    ]),
  ) as unknown as ModelMethods
}

/** Why a task failed, as far as its program said so. */
export const taskFailure = (result: Record<string, any>) =>
  new Fault(result.error || result.msg || mainTranslate('error.runFailedCheckLog'))

/** The part of a task's result that its function promises. */
export function promisedResult(name: ModelFunctionName, result: Record<string, any>) {
  const key = modelFunctions[name].resultKey
  if (!key || !Object.hasOwn(result, key) || (key === 'url' && !textOf(result.url))) throw taskFailure(result)
  if (key === 'records' && !Array.isArray(result.records)) throw taskFailure(result)
  return { [key]: result[key] }
}
