/** Task kinds that are one call of a model server. The server's whole answer stays in the row as `jobResult`. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { applySoundGenerateReplaceContent } from '../lib/dataConfig'
import { hubSaveResultFiles, onlyHubFiles } from '../lib/hub'
import { useServerStore } from '../server/store'
import type { TaskRecord } from '../task/row'
import type { TaskKind } from '../task/runtime'
import { hasAnswer, TaskService } from '../task/service'
import { avatarAudio, avatarClip } from './avatar'
import { answerData, heardRecords, speechInput } from './call'
import { neededServer } from './server'

interface ModelTask {
  biz: string
  /** The function and its inputs; the id begins with the kind's name if no other is given. */
  input(task: TaskRecord): Promise<{ functionName: string; idName?: string; param: object; [more: string]: any }>
  /** The text of a failure that the server gives no reason for. */
  failure: () => string
  /** What the row keeps of the server's data. */
  result(data: any, task: TaskRecord): Promise<any>
  cleaner?: TaskKind['cleaner']
}

function defineModelTask({ biz, input, failure, result, cleaner }: ModelTask): TaskKind {
  return {
    biz,
    cleaner,
    needs: bizId => neededServer(bizId),
    async runFunc(bizId, _param, run) {
      // The application may have ended before the answer was taken in. Nothing is made twice for that.
      const task = await TaskService.get(bizId)
      if (task && hasAnswer(task)) return 'success'
      const servers = useServerStore()
      const { record, serverInfo } = await servers.prepareForTask(bizId)
      if (!serverInfo) throw new Fault('server not found')
      await run.update({ status: 'running' })
      const { functionName, idName = biz, param, ...inputs } = await input(record)
      const id = servers.generateTaskId(idName, bizId)
      const answer = await servers.call(serverInfo, functionName, { id, result: record.result, param, ...inputs })
      if (!answerData(answer, failure())) return 'retry'
      await run.update({ jobResult: answer }, { mergeResult: false })
      return 'success'
    },
    async successFunc(bizId) {
      const task = await TaskService.get(bizId)
      if (!task) throw new Fault('record not found')
      const kept = await result(task.jobResult.data?.data, task)
      await TaskService.update(bizId, { status: 'success', endTime: Date.now(), result: kept })
    },
    async failFunc(bizId, statusMsg) {
      await TaskService.update(bizId, { status: 'fail', statusMsg, endTime: Date.now() })
    },
  }
}

const keepUrl = async (data: any) => ({ url: await $mapi.file.hubSave(data?.url) })

/** A server may answer its files in lists, or at any depth. */
const filesWithin: TaskKind['cleaner'] = async ({ result }) => {
  const values: unknown[] = []
  JSON.stringify(result, (_, value) => {
    values.push(value)
    return value
  })
  return { files: await onlyHubFiles(values) }
}

export const singleCallKinds: TaskKind[] = [
  defineModelTask({
    biz: 'SoundGenerate',
    input: async ({ modelConfig }) => ({
      ...speechInput(modelConfig as Parameters<typeof speechInput>[0]),
      idName: modelConfig.type,
      text: await applySoundGenerateReplaceContent(modelConfig.text),
    }),
    failure: () => 'SoundGenerate fail',
    result: keepUrl,
  }),
  defineModelTask({
    biz: 'SoundAsr',
    input: async ({ param, modelConfig }) => ({ functionName: 'asr', param, audio: modelConfig.audio }),
    failure: () => 'SoundAsr run fail',
    result: async data => ({ records: heardRecords(data?.records) }),
  }),
  defineModelTask({
    biz: 'VideoGen',
    input: async ({ param, modelConfig }) => ({
      functionName: 'videoGen',
      param,
      video: await avatarClip(modelConfig.videoTemplateUrl),
      audio: await avatarAudio(modelConfig),
    }),
    failure: () => 'apiRequest videoGen fail',
    result: keepUrl,
  }),
  defineModelTask({
    biz: 'GeneralModel',
    input: async ({ modelConfig: { param, funcName } }) => ({ functionName: 'general', param, funcName }),
    failure: () => translate('general.runFail'),
    result: (data, { modelConfig }) => hubSaveResultFiles(data, modelConfig.resultDef),
    cleaner: filesWithin,
  }),
  defineModelTask({
    biz: 'GeneralComfyUI',
    input: async ({ modelConfig: { param } }) => ({ functionName: 'general', param }),
    failure: () => translate('general.comfyui.runFail'),
    result: data => hubSaveResultFiles(data),
    cleaner: filesWithin,
  }),
]
