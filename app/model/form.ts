/** The form for a model function, as data. `ModelForm.vue` draws it; each function's own is a definition of this kind. */
import type { ParamDefinition } from '../../contract/record'
import type { TextKey } from '../lang'
import type { ServerConfig } from '../server/config'

/** Something that a server offers for the function, such as a workflow. It brings parameters of its own. */
export interface ModelChoice {
  key: string
  title: string
  description?: string
  param?: ParamDefinition[]
  /** What a general model answers, field by field. */
  result?: ResultDefinition[]
}

/** A field of a general model's result. The type "text", "file" or "files" says how it is shown. */
export interface ResultDefinition {
  name: string
  type: string
  title?: string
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
  choices?: (config: ServerConfig) => ModelChoice[]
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
  (choices ? choices(config) : config.functions?.[functionName]?.workflows) ?? []
