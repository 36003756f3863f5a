/**
 * The tasks of a page in a process of its own, which a test can kill. In its first life every task stops for ever at
 * the point that its title names; the second life only takes up what is left.
 */
import { appendFileSync } from 'node:fs'
import { dataRoot } from '../../test/mapi'
import { useServerStore } from '../server/store'
import { useTaskStore } from './store'
import type { DispatchOption } from './queue'
import { taskTable } from './row'
import { startTasks, type TaskKind } from './runtime'
import { TaskService } from './service'

const life = process.env.VELMORA_TEST_LIFE

/**
 * The title is answered in the first life only. In the second it is an empty string, so no
 * comparison with a title holds and each call goes through. A line reads "1 run: run" before a
 * step is stored, and "2 run: run Cut" after.
 */
async function note(id: number, call: string) {
  const { title, jobResult } = (await TaskService.get(id))!
  appendFileSync(`${dataRoot}/calls`, `${life} ${title}: ${call} ${jobResult.step ?? ''}`.trim() + '\n')
  return life === '1' ? title : ''
}
const stop = () => new Promise<never>(() => {})

const trial: TaskKind = {
  biz: 'Trial',
  async runFunc(id, _param, run) {
    const title = await note(id, 'run')
    // Comes before the step is stored, so a task that fails here is noted as "fail", without
    // "Cut".
    await useServerStore().prepareForTask(id)
    await run.update({ status: 'running', jobResult: { step: 'Cut' } })
    if (title === 'retry') return 'retry'
    if (title === 'query') return 'querying'
    if (title === 'failure') throw 'no luck'
    if (title === 'cancel') useTaskStore().requestCancel('Trial', id)
    if (['run', 'cancel', 'time-out'].includes(title)) await stop()
    return 'success'
  },
  async queryFunc(id) {
    await note(id, 'query')
    return stop()
  },
  async successFunc(id) {
    if ((await note(id, 'success')) === 'success') await stop()
    await TaskService.update(id, { status: 'success' })
  },
  // Any title stops it, so in the first life no failure gets into its row.
  async failFunc(id, statusMsg) {
    if (await note(id, 'fail')) await stop()
    await TaskService.update(id, { status: 'fail', statusMsg })
  },
}

/**
 * Without an option only the row is written and nothing is dispatched: the second life has just
 * the row to go by.
 */
async function submit(title: string, option?: DispatchOption) {
  const id = await taskTable.insert(['biz', 'title', 'status'], { biz: 'Trial', title, status: 'queue' })
  if (option) await useTaskStore().dispatch('Trial', id, {}, { queryInterval: 0, ...option })
}

const restored = startTasks([{ ...trial, biz: 'Other' }, trial], useServerStore())
if (life === '1') {
  // The rows come after this, so that the first life doesn't take up "queue" or "lost server"
  // itself.
  await restored
  for (const title of ['done', 'run', 'retry', 'query', 'success', 'failure', 'cancel']) await submit(title, {})
  await submit('time-out', { timeout: 10 })
  await submit('queue')
  // The lone brace is not valid JSON. The row has to stay "running" without keeping the other
  // tasks from being taken up.
  await $mapi.db.insert(
    `INSERT INTO data_task (biz, title, status, param) VALUES ('Trial', 'unreadable', 'running', '{')`,
  )
  const lost = { biz: 'Trial', title: 'lost server', status: 'running', serverName: 'lost', serverVersion: '1' }
  await taskTable.insert(Object.keys(lost), lost)
}
