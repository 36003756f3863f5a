/** The application's folders for one test, in a place of their own that goes with the test. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { appEnv } from '../host/env'

export function ownFolders() {
  const userData = mkdtempSync(join(tmpdir(), 'velmora-test-'))
  const dataRoot = join(userData, 'data')
  mkdirSync(dataRoot)
  Object.assign(appEnv, { isInit: true, appData: userData, userData, dataRoot, dataRootDefault: dataRoot })
  onTestFinished(() => rmSync(userData, { recursive: true, force: true }))
  return { userData, dataRoot }
}
