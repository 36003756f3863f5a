/** Finds free TCP ports without giving one to two callers. */
import { createServer } from 'node:net'
import { Fault } from '../contract/fault'
import { StrUtil } from './text'

/** Browsers and HTTP clients refuse to call these, since other protocols are spoken there. */
const refused = [
  1719, 1720, 1723, 2049, 3659, 4045, 4190, 5060, 5061, 6000, 6566, 6665, 6666, 6667, 6668, 6669, 6679, 6697, 10080,
]

const locks = new Map<number, { lockKey: string; lockTime: number }>()

/** The port stays reserved for the key's owner, who has `lockSeconds` to open it. */
export async function availablePort(start: number, lockKey?: string | null, lockSeconds?: number | null) {
  const key = lockKey || StrUtil.randomString(8)
  for (const [port, { lockTime }] of locks) if (lockTime < Date.now()) locks.delete(port)
  for (let port = start; port < 65535; port++) {
    if (refused.includes(port)) continue
    if (!(await isPortAvailable(port, '0.0.0.0')) || !(await isPortAvailable(port, '127.0.0.1'))) continue
    const lock = locks.get(port)
    if (lock && lock.lockKey !== key) continue
    if (!lock) locks.set(port, { lockKey: key, lockTime: Date.now() + (lockSeconds || 60) * 1000 })
    return port
  }
  throw new Fault('no available port')
}

export const isPortAvailable = (port: number, host?: string | null) =>
  new Promise<boolean>(resolve => {
    const server = createServer()
    server.once('error', () => resolve(false))
    server.listen({ port, host: host || undefined, exclusive: true }, () => server.close(() => resolve(true)))
  })
