/** Words that must not be said on air: names of platforms, and claims that nobody can prove. */
import { textOf } from '../../contract/data'
import { getDataConfig } from '../lib/dataConfig'

/** Only the ASCII comma separates. */
export const defaultLiveBlackWordContent = [
  ...['抖音', '快手', '微信', 'QQ', '微博', '小红书', '知乎', 'B站', '哔哩哔哩'],
  ...['淘宝', '天猫', '京东', '拼多多', '支付宝', '百度', '腾讯', '阿里巴巴'],
  ...['最好', '最棒', '最佳', '最优', '最高级', '最先进', '最新技术', '最便宜', '第一', '独一无二', '唯一'],
].join(',')

export async function readBlackWords() {
  const content = await getDataConfig<unknown>('LiveBlackWordContent', defaultLiveBlackWordContent)
  return textOf(content)
    .split(',')
    .map(word => word.trim())
    .filter(Boolean)
}

interface Occurrence {
  word: string
  index: number
}

/** By word, in the order of the list; those of one word never overlap. */
export function findBlackWords(text: string, words: string[]): Occurrence[] {
  return words.flatMap(word => {
    const found: Occurrence[] = []
    for (let index = text.indexOf(word); index >= 0; index = text.indexOf(word, index + word.length))
      found.push({ word, index })
    return found
  })
}

/** The text in pieces, some of them marked. Words that overlap share one mark. */
export function markBlackWords(text: string, words: string[]) {
  const pieces: { text: string; isMarked: boolean }[] = []
  const add = (from: number, to: number, isMarked: boolean) => {
    if (to > from) pieces.push({ text: text.slice(from, to), isMarked })
  }
  let marked = { start: 0, end: 0 }
  const found = findBlackWords(text, words).sort((one, other) => one.index - other.index)
  for (const { word, index } of found) {
    const end = index + word.length
    if (index < marked.end) marked.end = Math.max(marked.end, end)
    else {
      add(marked.start, marked.end, true)
      add(marked.end, index, false)
      marked = { start: index, end }
    }
  }
  add(marked.start, marked.end, true)
  add(marked.end, text.length, false)
  return pieces
}
