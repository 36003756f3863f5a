/** What the HTTP API keeps between runs, and the file through which programs on this machine find it. */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { textOf } from '../../contract/data'
import { config } from '../config'
import { writePrivateFile } from '../document'
import { appEnv } from '../env'
import { log } from '../log'
import { ensureKey } from './proof'

/** Whether the local network may use the API. Older versions kept this under two other keys. */
export function readLanEnabled(): boolean {
  const stored = config.all()
  if ('httpServerLanEnabled' in stored) return Boolean(stored.httpServerLanEnabled)
  const lanEnabled = stored.httpServerPublicEnabled === true || stored.httpServerHost === '0.0.0.0'
  config.set('httpServerLanEnabled', lanEnabled)
  return lanEnabled
}

/** 0 takes a free one, as does what is no port. */
export function readPort(): number {
  const port = Number(config.get('httpServerPort', 0))
  return Number.isInteger(port) && port > 0 && port < 65_536 ? port : 0
}

export function ensureApiToken(): string {
  const stored = textOf(config.get('httpServerToken', ''))
  if (stored) return stored
  const token = `${randomUUID()}${randomUUID()}`.replaceAll('-', '')
  config.set('httpServerToken', token)
  return token
}

export function writeCliAuthFile(port: number, token: string) {
  try {
    ensureKey()
    writePrivateFile(join(appEnv.userData, 'cli-auth.json'), JSON.stringify({ port, token }))
  } catch (error) {
    log.error('httpserver.writeCliAuthFile.error', error)
  }
}
