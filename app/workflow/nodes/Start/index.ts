import { mdiPlayCircleOutline } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import StartConfig from './StartConfig.vue'

export const start: WorkflowNodeDefinition = {
  type: 'Start',
  title: '',
  description: '工作流的起始节点，用于初始化流程',
  icon: mdiPlayCircleOutline,
  color: '#22c55e',
  inputFields: [],
  outputFields: [],
  configComponent: StartConfig,
}
