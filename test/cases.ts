/** What tools make of files. Each tool has its rows in `cases.ts` beside its `tool.ts`. */
import { expect } from 'vitest'
import { translateText } from '../app/lang'
import type { openClips } from './clips'

/**
 * What is asked for, the files as names of `clips.ts`, and what comes out as `describeMedia` says it, or the key of the
 * text that the user reads when it fails. A task that asks the user gets the answer. The first row is walked through in
 * the window, too.
 */
export type ToolCases = [ask: Record<string, unknown>, result: string, answer?: object][]

interface CasesFile {
  cases: ToolCases
  /** The page draws for this tool, so that none of its rows can be tried without a window. */
  needsWindow?: boolean
}

/** All tools that have rows, by the name of their kind. */
export const toolCases = Object.entries(import.meta.glob<CasesFile>('../pages/Apps/*/cases.ts', { eager: true })).map(
  ([path, { cases, needsWindow = false }]) => ({ biz: path.split('/').at(-2)!, cases, needsWindow }),
)

const isName = (value: unknown): value is string => typeof value === 'string' && /^[^{}]+\.\w{3,4}$/.test(value)

/** The same with the paths of the clips. */
export const withClips = (ask: object, clip: ReturnType<typeof openClips>['clip']): Record<string, any> =>
  JSON.parse(JSON.stringify(ask), (_, value) => (isName(value) ? clip(value) : value))

/** What the user reads may name the file, too. */
export const expected = (result: string) => {
  const text = translateText(result)
  return text === result ? result : expect.stringContaining(text)
}
