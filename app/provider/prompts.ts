/** What models are asked until the user writes a prompt of their own. */
import { translate } from '../lang'

/** A field whose value takes the place of "{name}" in the prompt. */
export interface AgentFormItem {
  type: 'text' | 'number' | 'textarea'
  name: string
  label: string
  defaultValue?: string | number
}

export const defaultAsrResultOptimizedPrompt = `
以下是一段音频的语音识别（ASR）结果，其中可能有识别错误。请校对并优化这段文字。

<content>{content}</content>

请只输出优化后的文字，不要附加任何解释。
`

export const defaultSoundGenerateTextPrompt = `
你是一位口播视频文案专家，擅长根据用户给出的主题和关键词写出高质量的口播文案。
请写一篇符合以下要求的文案：
1. 主题：{title}
2. 字数：约 {count} 字
文案要连贯、有吸引力，适合口语表达。请只输出文案本身，不要附加任何解释。
`

export const soundGenerateTextPromptFields = (): AgentFormItem[] => [
  { type: 'text', name: 'title', label: translate('sound.topic') },
  { type: 'number', name: 'count', label: translate('sound.characterCount'), defaultValue: 100 },
]

export const defaultLiveReplyGenerateContent = `
你是一名知识助理，请根据以下内容生成{count}条含义相同的直播话术：

{reply}

请以如下 JSON 格式返回，不要附加任何 Markdown 格式：

[
    {"content": "第一条内容"},
    {"content": "第二条内容"}
]
`
