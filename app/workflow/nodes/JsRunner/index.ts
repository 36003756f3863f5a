import { mdiLanguageJavascript } from '@mdi/js'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import JsRunnerForm from './JsRunnerForm.vue'
import type { JsRunnerData } from './schedule'

export const jsRunner: WorkflowNodeDefinition = {
  type: 'JsRunner',
  title: 'JS执行器',
  description: '执行JavaScript代码',
  icon: mdiLanguageJavascript,
  color: '#f59e0b',
  inputFields: [{ type: 'json', name: 'Value' }],
  outputFields: [{ type: 'json', name: 'Value' }],
  ...settings<JsRunnerData>({
    title: '配置JS执行器',
    describe: ({ code }) => [code ? `${code.slice(0, 50)}...` : '-'],
    form: JsRunnerForm,
    wide: true,
  }),
}
