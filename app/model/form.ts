/** The form for a model function, as data. `ModelForm.vue` draws it; each function's own is a definition of this kind. */
import type { ParamDefinition } from '../../contract/record'
import type { TextKey } from '../lang'
import type { GeneralModel, ServerConfig } from '../server/config'
import type { ModelFormValue } from './value'

/** A field of a general model's result. The types "text", "file" and "files" say what it holds. */
export type ResultDefinition = GeneralModel['result'][number]

/** Something that a server offers for the function, such as a workflow. It brings parameters of its own. */
export interface ModelChoice {
  key: string
  title: string
  description: string
  param: ParamDefinition[]
  result?: ResultDefinition[]
}

export interface ModelFormDefinition {
  /** Keeps the draft under "<name>.formData". */
  name: string
  functionName: string
  icon: string
  title: TextKey
  /** The tooltip beside the server. */
  model: TextKey
  /** By default the workflows that the server has for the function. */
  choices?: { label: TextKey; of: (config: ServerConfig) => ModelChoice[] }
  /** What the user reads when something is missing. A form without `start` takes a server that does not run, too. */
  missing: { server: TextKey; start?: TextKey; choice?: TextKey }
}

/** What the user has set in the form. */
export interface ModelFormState {
  serverKey: string
  serverName: string
  serverTitle: string
  serverVersion: string
  choice?: ModelChoice
  param: Record<string, any>
}

export const choicesOf = ({ choices, functionName }: ModelFormDefinition, config: ServerConfig): ModelChoice[] =>
  choices ? choices.of(config) : (config.functions[functionName]?.workflows ?? [])

/** A workflow's key goes to the server as one of its parameters. */
export const paramWithWorkflow = ({ choice, param }: Pick<ModelFormState, 'choice' | 'param'>) =>
  choice ? { comfyuiName: choice.key, ...param } : param

/** As tasks and workflow nodes keep it. */
export function toModelFormValue(type: string, state: ModelFormState): ModelFormValue {
  const { choice, ...server } = state
  return { type, ...server, comfyuiName: choice?.key ?? '', param: paramWithWorkflow(state) }
}
