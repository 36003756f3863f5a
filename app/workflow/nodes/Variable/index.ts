import { mdiVariable } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import VariableConfig from './VariableConfig.vue'
import VariableView from './VariableView.vue'

export const variable: WorkflowNodeDefinition = {
  type: 'Variable',
  title: '变量设置',
  description: '修改变量对象的属性值，使用 x.x 格式的路径',
  icon: mdiVariable,
  color: '#14b8a6',
  inputFields: [],
  outputFields: [],
  component: VariableView,
  configComponent: VariableConfig,
}
