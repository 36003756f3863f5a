import { dataRoot } from '../../test/mapi'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { translate } from '../lang'
import { useTaskStore } from './store'
import { defineRunner, pass, retry } from './defineRunner'
import { TaskType } from './row'
import { TaskService } from './service'

const film = join(dataRoot, 'film.mp4')
writeFileSync(film, 'film')

let ran: string[] = []
let answers: Record<string, unknown> = {}
beforeEach(() => {
  ran = []
  answers = {}
})

/** Does, once, what `answers` says for the step. */
async function work(step: string, left: object) {
  ran.push(step)
  const answer = answers[step] ?? left
  delete answers[step]
  if (answer instanceof Error) throw answer
  return answer as any
}

interface Job {
  Cut: { parts: number; sound?: string }
  Choose: { times: number[] }
  Pass: void
  Join: { file: string }
  Confirm: void
}

const trim = defineRunner<{ video: string }, Job>({
  biz: 'Trim',
  steps: {
    Cut: () => work('Cut', { parts: 3 }),
    Choose: {
      pause: 'msg.taskNotCompleteConfirm',
      lists: { times: {} },
      work: () => work('Choose', { times: [] }),
    },
    Pass: pass,
    Join: ({ job }) => work(`Join ${job.Cut.parts} ${job.Choose.times}`, { file: film }),
    Confirm: { pause: 'msg.taskNotCompleteConfirmFinal', type: TaskType.System },
  },
  result: ({ Join }) => ({ url: Join.file }),
  made: ({ Cut, Join }) => [Cut.sound ?? '', Join.file],
  outputs: { video: 'url' },
})
useTaskStore().register('Trim', trim)

const submit = async (video = film) => {
  const { taskId, result } = await trim.Run({ title: 'a', video })
  return { id: Number(taskId), end: await result() }
}
const wait = async (id: number) => (await trim.Run({ taskId: id, title: '', video: '' })).result()
const choose = async (id: number) => {
  const jobResult = { step: 'Pass', Choose: { times: [1, 2] } }
  await TaskService.update(id, { status: 'running', statusMsg: '', jobResult })
  await useTaskStore().dispatch('Trim', id)
}

/** The user takes it to answer, which is no work of the task. */
async function passAnHour(id: number) {
  const { startTime, endTime } = (await TaskService.get(id))!
  await TaskService.update(id, { startTime: startTime! - 3_600_000, endTime: endTime! - 3_600_000 })
}

test('a task stops where the user must choose, goes on with the choice, and keeps its file', async () => {
  const { id, end } = await submit()
  expect(end.data).toEqual({ status: 'pause' })
  const paused = (await TaskService.get(id))!
  expect(paused.statusMsg).toBe(translate('msg.taskNotCompleteConfirm'))

  await passAnHour(id)
  await choose(id)
  expect((await wait(id)).data).toEqual({ status: 'pause' })
  expect(await TaskService.get(id)).toMatchObject({
    statusMsg: translate('msg.taskNotCompleteConfirmFinal'),
    jobResult: { Choose: { status: 'success', times: [1, 2] }, Join: { file: film }, Confirm: { status: 'pending' } },
  })

  await passAnHour(id)
  await TaskService.update(id, { status: 'running', jobResult: { step: 'End' } })
  await useTaskStore().dispatch('Trim', id)
  const { data } = await wait(id)
  expect(data).toEqual({ status: 'success', video: expect.stringContaining('/hub/') })
  const record = (await TaskService.get(id))!
  expect(record.endTime! - record.startTime!).toBeLessThan(60_000)
  expect(record.jobResult.Join.file).toBe(data!.video)
  expect(ran).toEqual(['Cut', 'Choose', 'Join 3 1,2'])
})

test('a failed or busy step is the one that runs again; the ones before it have left what it needs', async () => {
  const { id } = await submit()
  answers = { 'Join 3 1,2': new Error('no luck') }
  await choose(id)
  expect(await wait(id)).toEqual({ code: -1, msg: 'Error: no luck' })

  ran = []
  answers = { 'Join 3 1,2': retry }
  await TaskService.update(id, { status: 'queue' })
  await useTaskStore().dispatch('Trim', id)
  expect((await wait(id)).data).toEqual({ status: 'pause' })
  expect(ran).toEqual(['Join 3 1,2', 'Join 3 1,2'])
})

test.each([
  ['the hub', () => $mapi.file.hubSave(film)],
  ['the temp folder', () => $mapi.file.temp('mp4')],
])('what a step makes after its task was cancelled does not stay in %s', async (_, make) => {
  const { id } = await submit()
  const file = await make()
  writeFileSync(file, 'film')
  let finish = () => {}
  answers = { 'Join 3 1,2': new Promise(resolve => (finish = () => resolve({ file }))) }
  await choose(id)
  await vi.waitUntil(() => ran.includes('Join 3 1,2'))
  useTaskStore().requestCancel('Trim', id)
  expect((await wait(id)).code).toBe(-1)
  finish()
  await vi.waitUntil(() => !existsSync(file))
})

test('a task whose video has gone while it waited fails when the user lets it go on', async () => {
  const video = join(dataRoot, 'gone.mp4')
  writeFileSync(video, 'film')
  const { id, end } = await submit(video)
  expect(end.data).toEqual({ status: 'pause' })
  rmSync(video)
  await useTaskStore().dispatch('Trim', id)
  await vi.waitUntil(async () => (await TaskService.get(id))!.status === 'fail')
  expect((await wait(id)).msg).toBe(translate('error.fileGone', { path: video }))
})

test('what the user has answered stays, whatever file is gone; a result comes back with its drive', async () => {
  answers = { Cut: { parts: 3, sound: join(dataRoot, 'tidied away.mp3') } }
  const { id } = await submit()
  const made = join(dataRoot, 'drive', 'today', 'film.mp4')
  answers = { 'Join 3 1,2': { file: made } }
  await choose(id)
  await wait(id)
  await trim.answer(id, {}, { status: 'queue' })
  expect((await wait(id)).msg).toBe(translate('error.fileGone', { path: made }))

  mkdirSync(dirname(made), { recursive: true })
  writeFileSync(made, 'film')
  await TaskService.retry((await TaskService.get(id))!)
  expect((await wait(id)).data).toMatchObject({ status: 'success' })
  expect(ran).toEqual(['Cut', 'Choose', 'Join 3 1,2'])
})

test('nothing but a whole result is a success; a step whose file has gone is done again', async () => {
  const run = async (jobResult: object) => {
    const { id } = await submit()
    await TaskService.update(id, { status: 'queue', jobResult })
    await useTaskStore().dispatch('Trim', id)
    return wait(id)
  }
  const gone = { Join: { file: join(dataRoot, 'gone.mp4') } }
  expect((await run({ step: 'End', ...gone })).data).toEqual({ status: 'pause' })
  expect(ran).toEqual(['Cut', 'Choose', 'Join 3 '])
  expect((await run({ step: 'End' })).msg).toBe(translate('error.noResultFile'))
  expect((await run({ step: 'Fly' })).msg).toBe('Trim.runFunc: unknown jobResult.step: Fly')
})
