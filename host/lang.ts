/** Texts in the host's language, which stays the same from start to end. */
import { findText, knownLanguage, type Language, type TextParams } from '../texts/find'
import { ownTexts } from '../texts/own'
import { sharedTexts } from '../texts/shared'
import { config } from './config'

/** Where the host's wording differs from that of the pages. */
const hostTexts = {
  'error.inputVideoParam': ['Please enter video parameter', '请输入视频参数'],
  'live.knowledge': ['Live Knowledge Base', '直播知识库'],
  'live.service': ['Live Service', '直播服务'],
} as const

const tables = [hostTexts, sharedTexts, ownTexts]
let language: Language = 'zh-CN'

export async function readyAsync() {
  language = knownLanguage(await config.get('lang', 'zh-CN'))
}

type HostTextKey = keyof typeof sharedTexts | keyof typeof ownTexts

export const mainTranslate = (key: HostTextKey, params?: TextParams | null) => mainTranslateText(key, params)

/** For a key known only at run time, and for a literal text, which comes back with its placeholders filled. */
const mainTranslateText = (text: string, params?: TextParams | null) => findText(tables, language, text, params)
