/** The host's own record of its folders, filled once at start-up. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AppEnv } from '../contract/record'

export const appEnv: AppEnv = {
  isInit: false,
  appRoot: '',
  appData: '',
  userData: '',
  dataRoot: '',
  dataRootDefault: '',
}

export const packaged = () => process.env.IS_PACKAGED === 'true'

/** What the build has noted of itself. */
export function buildInfo(): { buildId: string } {
  if (!packaged()) return { buildId: 'Development' }
  return JSON.parse(readFileSync(join(appEnv.appRoot, 'dist', 'build.json'), 'utf8'))
}
