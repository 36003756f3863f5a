/** Reads the JSON that a model was asked for, which many wrap into a fence of Markdown. */
import { translate } from '../lang'
import type { ChatResult } from './chat'

export function withJson(result: ChatResult): ChatResult & { data?: { json?: any } } {
  const content = result.data?.content
  if (!content) return { ...result, code: -1, msg: translate('error.responseEmpty') }
  const text = content.trim()
  const fence = /^```(json)?/.exec(text)?.[0]
  const json = fence ? text.slice(fence.length).replace(/```$/, '').trim() : text
  try {
    return { ...result, data: { content, json: JSON.parse(json) } }
  } catch {
    return { ...result, code: -1, msg: `${translate('error.parseFailed')}:${json}` }
  }
}
