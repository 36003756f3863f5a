/** The host's own file service and process runner. */
import { createFileService } from '../service/file'
import { createShellService } from '../service/shell'
import { ask } from './channels'
import { config } from './config'
import { appEnv } from './env'
import { log } from './log'

export const shell = createShellService({ log })

export const file = createFileService({
  env: async () => appEnv,
  hubRoot: async () => config.get('hubRoot', ''),
  listMade: path => ask('db:listMade', path),
  userAgent: shell.getUserAgent,
  log,
})
