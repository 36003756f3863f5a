/** Page code in a process of its own, which a test kills and starts again over the same data. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { onTestFinished } from 'vitest'

/** The module finds its life's number in `VELMORA_TEST_LIFE`. */
export function openLives(module: string) {
  const program = `import { load } from './scripts/load.mjs'; await load('${module}')`
  const root = mkdtempSync(join(tmpdir(), 'velmora-restart-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  return {
    dataRoot: join(root, 'data'),

    /** Answers how to kill it. */
    start(life: string) {
      const env = { ...process.env, VELMORA_TEST_ROOT: root, VELMORA_TEST_LIFE: life }
      const child = spawn(process.execPath, ['--input-type=module', '-e', program], { env, stdio: 'ignore' })
      const kill = async () => child.kill('SIGKILL') && once(child, 'exit')
      onTestFinished(async () => void (await kill()))
      return kill
    },

    select(sql: string) {
      const database = new Database(join(root, 'data', 'database.db'), { readonly: true })
      const rows = database.prepare(sql).all() as Record<string, any>[]
      database.close()
      return rows
    },
  }
}
