import { mdiContentCopy } from '@mdi/js'
import { translate } from '../../../lang'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import type { TargetData } from './target'
import TargetForm from './TargetForm.vue'

export const describeTarget = ({ overwrite }: Partial<TargetData>) => [
  `${translate('目标文件存在时')}: ${translate(overwrite ? '覆盖' : '同时保留')}`,
]

export const fileCopy: WorkflowNodeDefinition = {
  type: 'FileCopy',
  title: '文件复制',
  description: '复制源文件到目标文件',
  icon: mdiContentCopy,
  color: '#10b981',
  inputFields: [
    { type: 'file', name: 'From' },
    { type: 'file', name: 'To' },
  ],
  outputFields: [{ type: 'file', name: 'Value' }],
  ...settings({ title: '配置文件复制', describe: describeTarget, form: TargetForm }),
}
