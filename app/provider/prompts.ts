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
这里是我使用ASR技术对音频内容进行转录的结果。
请注意，ASR技术可能会存在一定的误差，需要你帮我进行校对和优化。
ASR转录结果如下：

<content>{content}</content>

请直接输出优化后的文本，无需任何额外说明文字。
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
