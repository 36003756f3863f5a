/** A virtual display with a small window manager, for machines without one and for tests. */
import { spawn } from 'node:child_process'

/** @returns {Promise<{ env: { DISPLAY: string }, end(): void }>} */
export async function virtualScreen() {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1440x900x24', '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    detached: true, // so that Ctrl+C reaches the host first
  })
  const number = await new Promise((resolve, reject) => {
    server.stdio[3].once('data', data => resolve(String(data).trim()))
    server.once('error', reject)
    server.once('exit', () => reject(new Error('The virtual display did not start')))
  })
  const env = { DISPLAY: `:${number}` }
  const manager = spawn('openbox', { stdio: 'ignore', detached: true, env: { ...process.env, ...env } })
  return {
    env,
    end() {
      manager.kill()
      server.kill()
    },
  }
}
