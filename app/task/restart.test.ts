import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { translate } from '../lang'

const fixture = join(import.meta.dirname, 'restart.fixture.ts')
const program = `import { runnerImport } from 'vite'; await runnerImport('${fixture}', { configFile: false })`

/** How each task stands when the application is killed, how it ends after the restart, and what is called for that. */
const tasks: [title: string, killedAt: string, end: string, ...calls: string[]][] = [
  ['done', 'success Cut', 'success'],
  ['run', 'run', 'success', 'run Cut', 'success Cut'],
  ['retry', 'run Cut', 'success', 'run Cut', 'success Cut'],
  ['query', 'query Cut', 'success', 'run Cut', 'success Cut'],
  ['success', 'success Cut', 'success', 'run Cut', 'success Cut'],
  ['failure', 'fail Cut', 'no luck', 'fail Cut'],
  ['cancel', 'fail Cut', 'UserCancel', 'fail Cut'],
  ['time-out', 'fail Cut', translate('error.processTimeout'), 'fail Cut'],
  ['queue', '', 'success', 'run', 'success Cut'],
  ['lost server', '', translate('error.modelServerGone'), 'run', 'fail'],
  ['unreadable', '', 'running'],
]

test('every task ends once with the right status although the application was killed', async () => {
  const root = mkdtempSync(join(tmpdir(), 'velmora-restart-'))
  onTestFinished(() => rmSync(root, { recursive: true }))

  /** Answers how to kill it. */
  const start = (life: string) => {
    const env = { ...process.env, VELMORA_TEST_ROOT: root, VELMORA_TEST_LIFE: life }
    const child = spawn(process.execPath, ['--input-type=module', '-e', program], { env, stdio: 'ignore' })
    const kill = async () => child.kill('SIGKILL') && once(child, 'exit')
    onTestFinished(async () => void (await kill()))
    return kill
  }
  const callsOf = (life: string) => {
    const file = join(root, 'data', 'calls')
    const calls = existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n') : []
    return calls.filter(call => call.startsWith(life)).map(call => call.slice(2))
  }
  const ends = () => {
    const database = new Database(join(root, 'data', 'database.db'), { readonly: true })
    const rows = database.prepare('SELECT title, coalesce(statusMsg, status) AS end FROM data_task').all()
    database.close()
    return Object.fromEntries((rows as { title: string; end: string }[]).map(({ title, end }) => [title, end]))
  }

  const kill = start('1')
  const reached = tasks.filter(([, killedAt]) => killedAt).map(([title, killedAt]) => `${title}: ${killedAt}`)
  await eventually(() => expect(callsOf('1')).toEqual(expect.arrayContaining(reached)))
  await eventually(() => expect(ends()).toMatchObject({ done: 'success', 'lost server': 'running' }))
  await kill()

  start('2')
  const expected = Object.fromEntries(tasks.map(([title, , end]) => [title, end]))
  await eventually(() => expect(ends()).toEqual(expected))
  const calls = tasks.flatMap(([title, , , ...calls]) => calls.map(call => `${title}: ${call}`))
  expect(callsOf('2').sort()).toEqual(calls.sort())
})
