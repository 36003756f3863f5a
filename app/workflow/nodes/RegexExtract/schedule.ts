/** Hands on what a pattern finds first in a text: its first group. */
import { faultText } from '../../../../contract/fault'
import { matchPattern } from '../../pattern'
import type { NodeScheduler } from '../../scheduler'
import { runWork } from '../../work'

export interface RegexExtractData {
  regex: string
}

export const regexExtractScheduler: NodeScheduler = {
  run: runWork<RegexExtractData>(
    async ({ data: { regex }, inputs: { Value }, outputs, context }) => {
      if (!regex) throw '正则表达式未配置'
      if (!Value) throw '输入文本为空'
      if (typeof Value !== 'string') throw new Error('输入不是文本')
      const found = await matchPattern(regex, Value, context.signal)
      outputs.Value = found?.[1] ?? ''
    },
    { done: '提取成功', failed: '正则表达式错误' },
  ),

  check({ properties: { data } }) {
    if (!data?.regex) throw '正则表达式未配置'
    try {
      new RegExp(data.regex)
    } catch (error) {
      throw `正则表达式无效: ${faultText(error)}`
    }
  },
}
