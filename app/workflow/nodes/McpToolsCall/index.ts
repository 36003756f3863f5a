import { mdiTools } from '@mdi/js'
import { translate } from '../../../lang'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import McpToolsCallForm from './McpToolsCallForm.vue'
import type { McpToolsCallData } from './schedule'

export const mcpToolsCall: WorkflowNodeDefinition = {
  type: 'McpToolsCall',
  title: 'MCPTools调用',
  description: '调用MCP工具进行处理',
  icon: mdiTools,
  color: '#6366f1',
  inputFields: [],
  outputFields: [
    { type: 'text', name: 'Text' },
    { type: 'file', name: 'Image', fileExtensions: ['png', 'jpg'] },
  ],
  ...settings<McpToolsCallData>({
    title: '配置',
    describe: ({ serverUrl, selectedTool }) => [
      serverUrl || translate('未配置 MCP Server'),
      selectedTool || translate('未配置 Tools'),
    ],
    form: McpToolsCallForm,
  }),
}
