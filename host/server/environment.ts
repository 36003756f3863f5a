/** The surroundings in which package programs run: variables, PATH and port. */
import { delimiter } from 'node:path'
import { platformUUID } from '../../service/platform'
import { shell } from '../services'
import { UserService } from '../user'

let extraEnv: Record<string, string> = {}

/** The variables of every launcher. */
export function env(): Record<string, string> {
  return {
    ...extraEnv,
    VELMORA_SERVER_API_TOKEN: UserService.getApiToken() ?? '',
    VELMORA_SERVER_UUID: platformUUID(),
  }
}

/** Replaces what outside programs add to the launchers' variables; names of other programs' variables are left out. */
export function setExtraEnv(entries: unknown) {
  if (typeof entries !== 'object' || entries === null) return
  const own = Object.entries(entries).filter(([key, value]) => key.startsWith('VELMORA_') && value != null)
  extraEnv = Object.fromEntries(own.map(([key, value]) => [key, String(value)]))
}

/** The port that a module has already, else the one that the user set, else a free one. */
export async function availablePort(port: number, setting?: Record<string, any>): Promise<number> {
  return port || parseInt(setting?.port) || shell.availablePort(50617)
}

/** PATH with these folders in front, the last one first. */
export function getPathEnv(folders: string | string[] = []): string {
  const entries = (process.env.PATH ?? '').split(delimiter)
  for (const folder of [folders].flat()) if (!entries.includes(folder)) entries.unshift(folder)
  return entries.join(delimiter)
}
