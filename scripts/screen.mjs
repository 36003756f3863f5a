/** A virtual display with a small window manager, for machines without one and for tests. */
import { spawn } from 'node:child_process'
import { randomBytes, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// The window manager of a virtual display sends it when it is up. Unheard, it would end this process.
process.on('SIGUSR2', () => {})

/** Runs the program until the input closes: at our wish, or because this process has ended, however that came. */
const script = '"$@" & exec 3>&-; cat; kill $!; rm -f "$XAUTHORITY"'

function accompany(program, args, env) {
  const stdio = ['pipe', 'ignore', 'ignore', 'pipe']
  // In a group of its own, so that Ctrl+C reaches only the application, which ends in order.
  return spawn('sh', ['-c', script, 'sh', program, ...args], { stdio, detached: true, env: { ...process.env, ...env } })
}

/** Writes the key to a display: only who can read the file may see and operate what is shown there. */
function writeKey() {
  const file = join(tmpdir(), `velmora-display-${randomUUID()}`)
  const field = content => [Buffer.from([0, content.length]), content]
  const anyAddress = Buffer.from([255, 255, 0, 0])
  const anyDisplay = Buffer.from([0, 0])
  const key = [...field(Buffer.from('MIT-MAGIC-COOKIE-1')), ...field(randomBytes(16))]
  writeFileSync(file, Buffer.concat([anyAddress, anyDisplay, ...key]), { mode: 0o600, flag: 'wx' })
  return file
}

/**
 * Windows that open before `managed` may stay where the program has put them.
 * @returns {Promise<{ env: { DISPLAY: string, XAUTHORITY: string }, managed: Promise<unknown>, end(): void }>}
 */
export async function virtualScreen(program = 'Xvfb', args = ['-screen', '0', '1440x900x24']) {
  const XAUTHORITY = writeKey()
  const options = ['-displayfd', '3', '-auth', XAUTHORITY, '-nolisten', 'tcp', '-noreset']
  const server = accompany(program, [...options, ...args], { XAUTHORITY })
  const number = await new Promise((resolve, reject) => {
    server.stdio[3].once('data', data => resolve(String(data).trim()))
    server.stdio[3].once('end', () => reject(new Error('The virtual display did not start')))
    server.once('error', reject)
  })
  // Another one that ended a moment ago had the same number, and may have taken the socket along.
  if (!existsSync(`/tmp/.X11-unix/X${number}`)) {
    const next = await virtualScreen(program, args) // which gets a new number, as long as this one is there
    server.stdin.end()
    return next
  }
  const env = { DISPLAY: `:${number}`, XAUTHORITY }
  const managed = once(process, 'SIGUSR2')
  const manager = accompany('openbox', ['--startup', `kill -USR2 ${process.pid}`], env)
  return {
    env,
    managed,
    end() {
      manager.stdin.end()
      server.stdin.end()
    },
  }
}
