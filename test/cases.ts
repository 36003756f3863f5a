/** What tools make of files. Each tool has its rows in `cases.ts` beside its `tool.ts`. */
import { translateText } from '../app/lang'
import type { openClips } from './clips'

/**
 * What is asked for, the files as names of `clips.ts`, and what comes out as `describeMedia` says it, or the key of the
 * text that the user reads when it fails. The first row is walked through in the window, too.
 */
export type ToolCases = [ask: Record<string, unknown>, result: string][]

/** All tools that have rows, by the name of their kind. */
export const toolCases = Object.entries(
  import.meta.glob<ToolCases>('../pages/Apps/*/cases.ts', { eager: true, import: 'cases' }),
).map(([path, cases]) => ({ biz: path.split('/').at(-2)!, cases }))

const isName = (value: unknown): value is string => typeof value === 'string' && /^[^{}]+\.\w{3,4}$/.test(value)

/** The same with the paths of the clips. */
export const withClips = (ask: object, clip: ReturnType<typeof openClips>['clip']): Record<string, any> =>
  JSON.parse(JSON.stringify(ask), (_, value) => (isName(value) ? clip(value) : value))

export const expected = (result: string) => translateText(result)
