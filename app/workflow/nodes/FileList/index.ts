import { mdiFileMultiple } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'

export const fileList: WorkflowNodeDefinition = {
  type: 'FileList',
  title: '文件列表',
  description: '列出文件夹中的所有文件',
  icon: mdiFileMultiple,
  color: '#3b82f6',
  inputFields: [{ type: 'text', name: 'Path' }],
  outputFields: [{ type: 'files', name: 'Files' }],
}
