/** Asks a language model. */
import { withJson } from '../../../provider/answer'
import { useModelStore } from '../../../provider/store'
import type { NodeScheduler } from '../../scheduler'
import { runWork } from '../../work'

export interface LlmData {
  /** "provider|model" */
  model: string
  format: 'text' | 'json'
  /** The chosen model, as it is shown. */
  info: { providerLogo: string; providerTitle: string; modelName: string }
}

export const llmScheduler: NodeScheduler = {
  run: runWork<LlmData>(
    async ({ data: { model = '', format }, inputs: { Prompt }, outputs, context: { signal } }) => {
      if (!Prompt) throw 'Prompt不能为空'
      const [provider, id] = model.split('|')
      if (!provider || !id) throw '模型格式错误，应为 providerId|modelId'
      const answer = await useModelStore().chat(provider, id, Prompt, {}, { signal })
      if (answer.code) throw answer.msg || '调用模型失败'
      outputs.Text = answer.data?.content ?? ''
      outputs.Json = {}
      if (format !== 'json' || !outputs.Text) return
      const { code, msg, data } = withJson(answer)
      if (code) throw msg
      outputs.Json = data!.json
    },
    { done: '' },
  ),

  check({ properties: { data } }) {
    if (!data) throw new Error('节点数据未配置')
    if (!data.model) throw new Error('模型未配置')
    if (!data.format) throw new Error('Prompt模板未配置')
  },
}
