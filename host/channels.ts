/** The host's side of the request channels: one answer per name. */
import type { Requests } from '../contract/request'
import type { DesktopWindow } from '../shell/types'

/** The window that asks; null when host code does. */
export type From = DesktopWindow | null

/** One answer for every request of a group; the window that asks comes first. */
type Answers<Group> = {
  [Name in keyof Group]: Group[Name] extends (...args: infer Args) => infer Answer
    ? (from: From, ...args: Args) => Answer | Promise<Answer>
    : never
}

const answers = new Map<string, (from: From, ...args: any[]) => unknown>()

export function answer<Group>(group: Answers<Group>) {
  for (const [name, handler] of Object.entries(group)) {
    if (answers.has(name)) throw new Error(`"${name}" has an answer already`)
    answers.set(name, handler as (from: From, ...args: any[]) => unknown)
  }
}

/** Answers a page's request, whose name and arguments come from outside. */
export async function answerRequest(name: string, from: From, args: unknown[]): Promise<unknown> {
  const handler = answers.get(name)
  if (!handler) throw new Error(`No handler registered for '${name}'`)
  return handler(from, ...args)
}

/** Host code asks the way a page does. */
export function ask<Name extends keyof Requests>(name: Name, ...args: Parameters<Requests[Name]>) {
  return answerRequest(name, null, args) as Promise<Awaited<ReturnType<Requests[Name]>>>
}
