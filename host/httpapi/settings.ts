/** What the HTTP API keeps between runs, and the file through which the command-line tool finds it. */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { config } from '../config'
import { writePrivateFile } from '../document'
import { appEnv } from '../env'
import { log } from '../log'

/** Whether the local network may use the API. Older versions kept this under two other keys. */
export function readLanEnabled(): boolean {
  const stored = config.all()
  if ('httpServerLanEnabled' in stored) return Boolean(stored.httpServerLanEnabled)
  const lanEnabled = stored.httpServerPublicEnabled === true || stored.httpServerHost === '0.0.0.0'
  config.set('httpServerLanEnabled', lanEnabled)
  return lanEnabled
}

export const readPort = (): number => config.get('httpServerPort', 0)

export function ensureApiToken(): string {
  const stored = config.get('httpServerToken', '')
  if (stored) return stored
  const token = `${randomUUID()}${randomUUID()}`.replaceAll('-', '')
  config.set('httpServerToken', token)
  return token
}

export function writeCliAuthFile(port: number, token: string) {
  try {
    writePrivateFile(join(appEnv.userData, 'cli-auth.json'), JSON.stringify({ port, token }))
  } catch (error) {
    log.error('httpserver.writeCliAuthFile.error', error)
  }
}
