/*
 * Runs the fixture twice over the same data and kills the first life once each task has reached
 * its stopping point. The second life must then bring the rows to their expected ends. Two things
 * are compared: the rows in the database, and the lines that the fixture appends to the file
 * `calls`, where the first character tells the life.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { eventually } from '../../test/eventually'
import { openLives } from '../../test/lives'
import { translate } from '../lang'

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
  const { dataRoot, start, select } = openLives(join(import.meta.dirname, 'restart.fixture.ts'))
  const callsOf = (life: string) => {
    const file = join(dataRoot, 'calls')
    const calls = existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n') : []
    return calls.filter(call => call.startsWith(life)).map(call => call.slice(2))
  }
  const ends = () => {
    // A message goes before the status, so a failed task shows its reason, such as "no luck", and
    // one without a message its status.
    const rows = select('SELECT title, coalesce(statusMsg, status) AS end FROM data_task')
    return Object.fromEntries(rows.map(({ title, end }) => [title, end]))
  }

  const kill = start('1')
  const reached = tasks.filter(([, killedAt]) => killedAt).map(([title, killedAt]) => `${title}: ${killedAt}`)
  await eventually(() => expect(callsOf('1')).toEqual(expect.arrayContaining(reached)))
  // The call of "done" is noted before its row is written, and "lost server" is the last row
  // inserted. Killing earlier could lose either.
  await eventually(() => expect(ends()).toMatchObject({ done: 'success', 'lost server': 'running' }))
  await kill()

  start('2')
  const expected = Object.fromEntries(tasks.map(([title, , end]) => [title, end]))
  await eventually(() => expect(ends()).toEqual(expected))
  const calls = tasks.flatMap(([title, , , ...calls]) => calls.map(call => `${title}: ${call}`))
  // Sorted, as the order between tasks doesn't matter. The lists must match exactly, so a second
  // "success Cut" for one task, or any call for "done", fails the test.
  expect(callsOf('2').sort()).toEqual(calls.sort())
})
