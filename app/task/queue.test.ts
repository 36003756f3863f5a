import '../../test/mapi'
import { expect, test } from 'vitest'
import { useTaskStore } from '../store/task'
import { TaskService } from './service'
import { waitTaskResult } from './wait'

test('a task runs and succeeds', async () => {
  useTaskStore().register('Trim', {
    runFunc: async (id, _param, run) => {
      await run.update({ status: 'running', jobResult: { step: 'Cut' } })
      return 'success'
    },
    successFunc: async id => void (await TaskService.update(id, { status: 'success', result: { url: 'a' } })),
    failFunc: async (id, msg) => void (await TaskService.update(id, { status: 'fail', statusMsg: msg })),
  })
  const id = await TaskService.submit({ biz: 'Trim', title: 'one' })
  const wait = await waitTaskResult(id)
  expect(await wait()).toMatchObject({ code: 0 })
  expect(await TaskService.get(id)).toMatchObject({
    status: 'success',
    result: { url: 'a' },
    jobResult: { step: 'Cut' },
  })
})
