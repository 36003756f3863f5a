/** For the tests: the host's folders in a temporary place, with a real database. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { db } from '../db'
import { appEnv } from '../env'

const root = mkdtempSync(join(tmpdir(), 'velmora-api-'))
const dataRoot = join(root, 'data')
mkdirSync(join(dataRoot, 'logs'), { recursive: true })
Object.assign(appEnv, { isInit: true, userData: root, dataRoot, dataRootDefault: dataRoot })
await db.init()
afterAll(() => rmSync(root, { recursive: true }))
