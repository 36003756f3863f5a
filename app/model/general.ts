/** A task for functions that no page is made for: of any model, or of ComfyUI. */
import type { TextKey } from '../lang'
import type { ModelFormDefinition, ModelFormState } from './form'

export interface GeneralKind {
  biz: string
  title: TextKey
  description: TextKey
  form: ModelFormDefinition
  /** What the task keeps beside its server. */
  config: (state: ModelFormState) => object
  /** Placeholder of the choice between the servers of the tasks. */
  filter: TextKey
  empty: TextKey
}
