import { mdiRegex } from '@mdi/js'
import { translate } from '../../../lang'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import RegexExtractForm from './RegexExtractForm.vue'
import type { RegexExtractData } from './schedule'

export const regexExtract: WorkflowNodeDefinition = {
  type: 'RegexExtract',
  title: '正则提取',
  description: '使用正则表达式从输入文本中提取匹配的内容',
  icon: mdiRegex,
  color: '#0ea5e9',
  inputFields: [{ type: 'text', name: 'Value' }],
  outputFields: [{ type: 'text', name: 'Value' }],
  ...settings<RegexExtractData>({
    title: '配置正则提取',
    describe: ({ regex }) => [regex || translate('没有配置正则')],
    form: RegexExtractForm,
  }),
}
