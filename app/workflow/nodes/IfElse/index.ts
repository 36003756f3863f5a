import { mdiSourceBranch } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import IfElseConfig from './IfElseConfig.vue'
import IfElseView from './IfElseView.vue'

export const ifElse: WorkflowNodeDefinition = {
  type: 'IfElse',
  title: '条件判断',
  description: 'if else 条件判断',
  icon: mdiSourceBranch,
  color: '#f43f5e',
  inputFields: [],
  outputFields: [],
  component: IfElseView,
  configComponent: IfElseConfig,
}
