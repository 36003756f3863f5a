import '../../test/mapi'
import { expect, test } from 'vitest'
import { answerOutsidePrograms, completeLeftTasks } from './outside'
import { videoSpeed } from '../../pages/Apps/VideoSpeed/runner'
import { TaskService } from '../task/service'
import { useTaskStore } from '../task/store'

const add = (biz: string, jobResult: string | null) =>
  $mapi.db.insert(`INSERT INTO data_task (biz, status, modelConfig, jobResult) VALUES (?, 'queue', '{}', ?)`, [
    biz,
    jobResult,
  ])

test('what was accepted without a window is completed before it goes on; what the user asked for is left alone', async () => {
  useTaskStore().register('VideoSpeed', videoSpeed)
  const ids = [await add('VideoSpeed', '{}'), await add('VideoSpeed', null), await add('Nothing', '{}')]
  await completeLeftTasks()
  const [left, own, unknown] = await Promise.all(ids.map(TaskService.get))
  expect([left!.status, left!.modelConfig]).toEqual(['queue', { video: '', speed: 1 }])
  expect([own!.status, own!.modelConfig]).toEqual(['queue', {}])
  expect([unknown!.status, unknown!.statusMsg]).toEqual(['fail', 'TaskBizNotFound'])
})

test('what comes while the left tasks are taken up does not start before it is completed', async () => {
  const begun: number[] = []
  const runFunc = async (id: number) => (begun.push(id), 'success' as const)
  useTaskStore().register('VideoMark', { runFunc, successFunc: async () => {}, failFunc: async () => {} })
  const left = await add('VideoMark', '{}')
  await completeLeftTasks()
  await add('VideoMark', '{}')
  const last = await add('VideoMark', null)
  await TaskService.restoreForTask('VideoMark')
  await expect.poll(() => begun).toEqual([left, last])
})

test('a task that names what is not there yet can be tried again when it is', async () => {
  let voice = ''
  const spoken: object[] = []
  const kind = {
    runFunc: async (id: number) => (spoken.push((await TaskService.get(id))!.modelConfig), 'success' as const),
    successFunc: async () => {},
    failFunc: async () => {},
    outside: {
      complete() {
        if (!voice) throw new Error('no such voice')
        return { voice }
      },
    },
  }
  useTaskStore().register('SoundGenerate', kind)
  answerOutsidePrograms(Promise.resolve())
  const id = await add('SoundGenerate', '{}')
  await completeLeftTasks()
  const failed = (await TaskService.get(id))!
  expect(failed).toMatchObject({ status: 'fail', statusMsg: 'Error: no such voice' })
  await expect(TaskService.retry(failed)).rejects.toThrow('no such voice')
  voice = 'Ann'
  await TaskService.retry(failed)
  await expect.poll(() => spoken).toEqual([{ voice }])
})
