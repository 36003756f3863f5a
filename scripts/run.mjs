/** Runs the host; without a display on a virtual one, with a small window manager and a session bus. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { hasDisplay, root } from './prepare.mjs'
import { virtualScreen } from './screen.mjs'

export async function start(args) {
  const screen = hasDisplay() ? null : await virtualScreen()
  if (screen) console.log(`No display found: running on a virtual one (${screen.env.DISPLAY}).`)
  const host = spawn(process.execPath, [join(root, 'dist-host', 'main.js'), ...args], {
    stdio: 'inherit',
    env: { ...process.env, ...screen?.env },
  })
  // The host ends in order by itself; this process only waits for it.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal))
  host.on('exit', (code, signal) => {
    screen?.end()
    process.exit(signal ? 1 : (code ?? 0))
  })
}
