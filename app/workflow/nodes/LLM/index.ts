import { mdiBrain } from '@mdi/js'
import { translate } from '../../../lang'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import LlmForm from './LlmForm.vue'
import type { LlmData } from './schedule'

function describe({ info, format }: Partial<LlmData>) {
  if (!info) return [translate('未配置模型')]
  const { providerTitle, modelName } = info
  return [
    `${translate('模型')}: ${providerTitle || translate('未知提供商')} - ${modelName || translate('未知模型')}`,
    `${translate('格式')}: ${format || translate('未配置')}`,
  ]
}

export const llm: WorkflowNodeDefinition = {
  type: 'LLM',
  title: '大模型',
  description: '调用大模型生成文本',
  icon: mdiBrain,
  color: '#ec4899',
  inputFields: [{ type: 'textarea', name: 'Prompt' }],
  outputFields: [
    { type: 'text', name: 'Text' },
    { type: 'json', name: 'Json' },
  ],
  ...settings<LlmData>({ title: '配置', describe, form: LlmForm }),
}
