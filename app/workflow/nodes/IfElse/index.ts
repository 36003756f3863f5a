import { mdiSourceBranch } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'

export const ifElse: WorkflowNodeDefinition = {
  type: 'IfElse',
  title: '条件判断',
  description: 'if else 条件判断',
  icon: mdiSourceBranch,
  color: '#f43f5e',
  inputFields: [],
  outputFields: [],
}
