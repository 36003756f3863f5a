/** The voices that a model brings with it, as its server describes them. */
import type { Speaker } from '../../contract/record'

const firstLanguages = ['中文', '英文', '中文方言', '其他']

/** Each language with the number of its speakers; the usual ones first, the others as they come. */
export function languagesOf(speakers: Speaker[]) {
  const counts = new Map<string, number>()
  for (const name of speakers.flatMap(({ langs = [] }) => langs)) counts.set(name, (counts.get(name) ?? 0) + 1)
  const names = new Set([...firstLanguages.filter(name => counts.has(name)), ...counts.keys()])
  return [...names].map(name => ({ name, count: counts.get(name)! }))
}

export const findSpeakers = (speakers: Speaker[], language: string, text: string) =>
  speakers.filter(
    ({ langs = [], title }) =>
      (!language || langs.includes(language)) && title.toLowerCase().includes(text.toLowerCase()),
  )
