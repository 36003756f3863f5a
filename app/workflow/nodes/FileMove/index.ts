import { mdiFileMove } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import { describeTarget, fileCopy } from '../FileCopy'
import TargetForm from '../FileCopy/TargetForm.vue'

export const fileMove: WorkflowNodeDefinition = {
  type: 'FileMove',
  title: '文件移动',
  description: '移动源文件到目标文件',
  icon: mdiFileMove,
  color: '#f59e0b',
  inputFields: fileCopy.inputFields,
  outputFields: fileCopy.outputFields,
  ...settings({ title: '配置文件移动', describe: describeTarget, form: TargetForm }),
}
