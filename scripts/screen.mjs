/** A virtual display with a small window manager, for machines without one and for tests. */
import { spawn } from 'node:child_process'

/** Runs the program until the input closes: at our wish, or because this process has ended, however that came. */
const script = '"$@" & exec 3>&-; cat; kill $!'

function accompany(program, args, env = {}) {
  const stdio = ['pipe', 'ignore', 'ignore', 'pipe']
  // In a group of its own, so that Ctrl+C reaches only the application, which ends in order.
  return spawn('sh', ['-c', script, 'sh', program, ...args], { stdio, detached: true, env: { ...process.env, ...env } })
}

/** @returns {Promise<{ env: { DISPLAY: string }, end(): void }>} */
export async function virtualScreen() {
  const server = accompany('Xvfb', ['-displayfd', '3', '-screen', '0', '1440x900x24', '-nolisten', 'tcp', '-noreset'])
  const number = await new Promise((resolve, reject) => {
    server.stdio[3].once('data', data => resolve(String(data).trim()))
    server.stdio[3].once('end', () => reject(new Error('The virtual display did not start')))
    server.once('error', reject)
  })
  const env = { DISPLAY: `:${number}` }
  const manager = accompany('openbox', [], env)
  return {
    env,
    end() {
      manager.stdin.end()
      server.stdin.end()
    },
  }
}
