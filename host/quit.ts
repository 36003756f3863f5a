/** The ways in which the application ends. */
import { spawn } from 'node:child_process'
import { desktop } from './desktop'
import { mainTranslate } from './lang'
import { log } from './log'
import { stopPageProcesses } from './page-process'
import { stopAll } from './server/registry'
import { shell } from './services'
import { notice, toast } from './toast'

export const quitState = {
  /** Set by whoever has already asked the user. */
  quitForce: false,
  restart: false,
  /** Local model servers that the user has started, as the page counts them. While there are any, the application stays. */
  runningServers: 0,
}

/** Whether local model servers still run; then a toast says so. */
export function refuseWhileServersRun(): boolean {
  const count = quitState.runningServers
  if (count > 0)
    void toast(mainTranslate('quit.serversRun', { count })).catch(error => log.error('quit.toast.error', error))
  return count > 0
}

export async function forceQuit(option: { restart?: boolean } = {}) {
  quitState.quitForce = true
  if (option.restart) quitState.restart = true
  await quit()
}

/** Quits unless local model servers run. */
export async function quit() {
  if (refuseWhileServersRun()) return
  await end()
}

/** Ends an application that cannot work, when somebody has read why; on a virtual display nobody will. */
export async function giveUp(reason: string) {
  log.error('GivenUp', reason)
  console.error(reason)
  await desktop.hideSplash().catch(() => {})
  if (!process.env.VELMORA_VIRTUAL_DISPLAY) {
    const text = `${reason}\n${mainTranslate('quit.click')}`
    await notice(text).catch(error => log.error('quit.notice.error', error))
  }
  await end(1)
}

let ending: Promise<never> | null = null
export const isEnding = () => ending !== null

/** Ends everything that the application has started, then itself. Nothing refuses this. */
export function end(code = 0): Promise<never> {
  return (ending ??= (async () => {
    // Whatever hangs must not keep the application from ending, nor from coming back.
    setTimeout(() => leave(code), 12_000).unref()
    // The pages go first: they would take the end of a program for the failure of its task.
    await desktop?.quit().catch(() => {})
    await Promise.allSettled([stopAll(), stopPageProcesses(), shell.stopAll()])
    return leave(code)
  })())
}

function leave(code: number): never {
  if (quitState.restart) spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore' }).unref()
  process.exit(code)
}
