/** What the HTTP API hands over to the main window, which runs tasks and workflows. */
import type { PageCalls } from '../../contract/message'
import { callPage } from '../event'
import { log } from '../log'

/** Answers why the window did not take it, if it did not. Without its page it catches up when it starts. */
export async function tellMainWindow<Name extends keyof PageCalls>(
  type: Name,
  data: PageCalls[Name],
  label: string,
): Promise<string | undefined> {
  const { code, msg } = await callPage('main', type, data)
  if (!code) return
  log.error(`httpserver.${label}.error`, msg)
  return msg
}
