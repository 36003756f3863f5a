/** Runs the host; without a display on a virtual one, with a small window manager and a session bus. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { hasDisplay, root } from './prepare.mjs'

export async function start(args) {
  const screen = hasDisplay() ? null : await virtualScreen()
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

async function virtualScreen() {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1440x900x24', '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    detached: true, // so that Ctrl+C reaches the host first
  })
  const number = await new Promise((resolve, reject) => {
    server.stdio[3].once('data', data => resolve(String(data).trim()))
    server.once('exit', () => reject(new Error('The virtual display did not start')))
  })
  const env = { DISPLAY: `:${number}` }
  const manager = spawn('openbox', { stdio: 'ignore', detached: true, env: { ...process.env, ...env } })
  console.log(`No display found: running on a virtual one (${env.DISPLAY}).`)
  return {
    env,
    end() {
      manager.kill()
      server.kill()
    },
  }
}
