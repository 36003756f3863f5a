/** Gives tasks to the window of a running application, and follows them. */
import type { Page } from 'playwright-core'
import type { TaskRecord } from '../app/task/row'
import { until } from './application'

declare const __test: typeof import('../app/lib/testActions').TestActions

/** Fills in and submits the form of a tool. Answers the new task's id. */
export async function submitTask(page: Page, tool: string, given: object) {
  await page.evaluate(tool => __test.navigateTo(`/tool?tab=${tool}`), tool)
  await page.waitForFunction(action => __test.listActions().includes(action), `${tool}.submit`)
  return page.evaluate(([tool, given]) => __test.callAction(`${tool}.submit`, given) as Promise<number>, [
    tool,
    given,
  ] as const)
}

export const readTask = (page: Page, id: number) => page.evaluate(id => __test.getTask(id) as Promise<TaskRecord>, id)

/** Answers the row of a task that has succeeded or failed. */
export const endedTask = (page: Page, id: number) =>
  until('the end of the task', async () => {
    // A page that has just been drawn does not know its tasks yet.
    const record: TaskRecord | null = await readTask(page, id)
    return record && ['success', 'fail'].includes(record.status) ? record : null
  })

/** Answers for the user once the task waits. */
export async function answerTask(page: Page, id: number, answer: object) {
  const { biz } = await until('the question of the task', async () => {
    const record = await readTask(page, id)
    return record.status === 'pause' ? record : null
  })
  await page.evaluate(([biz, param]) => __test.callAction(`${biz}.confirm`, param), [
    biz,
    { taskId: id, ...answer },
  ] as const)
}
