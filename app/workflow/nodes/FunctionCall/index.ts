import { mdiFunctionVariant } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import FunctionConfig from './FunctionConfig.vue'
import FunctionView from './FunctionView.vue'

/** The editor offers the functions of `functionCallRegistry` in its place. */
export const functionCall: WorkflowNodeDefinition = {
  type: 'FunctionCall',
  title: '',
  description: '调用自定义函数',
  icon: mdiFunctionVariant,
  color: '#8b5cf6',
  inputFields: [],
  outputFields: [],
  component: FunctionView,
  configComponent: FunctionConfig,
}
