/** From a text to a person speaking it, in one task: first the speech, then the video. */
import { Fault } from '../../contract/fault'
import { hubSaveMade } from '../lib/hub'
import { useServerStore } from '../server/store'
import { defineRunner, retry, type Runner } from '../task/defineRunner'
import { TaskService } from '../task/service'
import { avatarClip, type AskedAvatar } from './media'
import { outsideAvatar } from './outside'
import { answerData, soundGenerateCall, speechInput } from '../model/call'
import { neededServer } from '../model/server'
import type { SoundGenerateFormValue } from '../model/value'

interface Ask extends AskedAvatar {
  soundGenerate: SoundGenerateFormValue
  text: string
}

interface Job {
  SoundGenerate: { type: string; url: string }
  /** The server's whole answer, and its video in the hub. */
  VideoGen: { result: object; url: string }
}

const biz = 'VideoGenFlow'

const runner = defineRunner<Ask, Job>({
  biz,
  steps: {
    async SoundGenerate({ ask, record }) {
      const { soundGenerate, text } = ask
      // Without a server for the video, or without the avatar, the speech would be made for nothing.
      await videoServer(record.id)
      await avatarClip(ask)
      const option = { cache: false, taskIdResultKey: `${speechInput(soundGenerate).functionName}TaskId` }
      const spoken = await soundGenerateCall(biz, record.id, soundGenerate, record.result, text, option)
      if (spoken.type === 'retry') return retry
      const url = await hubSaveMade(spoken.url)
      // The user can hear and save the speech while the video is still being made.
      await TaskService.update(record.id, { result: { url: null, urlSound: url } }, { unlessEnded: true })
      return { type: soundGenerate.type, url }
    },

    async VideoGen({ ask, job, record: { id, result, param } }) {
      const servers = useServerStore()
      const input = { id: servers.generateTaskId(biz, id), result, param }
      const media = { video: await avatarClip(ask), audio: job.SoundGenerate.url }
      const option = { taskIdResultKey: 'videoGenTaskId' }
      const answer = await servers.call(await videoServer(id), 'videoGen', { ...input, ...media }, option)
      const made = answerData(answer, 'apiRequest videoGenFlow fail')
      return made ? { result: answer, url: await hubSaveMade(made.url) } : retry
    },
  },
  result: ({ SoundGenerate, VideoGen }) => ({ urlSound: SoundGenerate.url, url: VideoGen.url }),
  outputs: { url: 'url' },
})

async function videoServer(bizId: number) {
  const { serverInfo } = await useServerStore().prepareForTask(bizId)
  if (!serverInfo) throw new Fault('server not found')
  return serverInfo
}

export const videoGenFlow: Runner<Ask, Job> = {
  ...runner,
  needs: bizId => neededServer(bizId),
  outside: {
    ...outsideAvatar,
    complete: (ask: Record<string, any>) => outsideAvatar.complete({ ...ask, soundGenerate: ask.soundGenerate ?? {} }),
  },
  /** What the two servers tell of their work; their files come with their answers. */
  update: (bizId, { result: { url: _, ...facts } = {} }) =>
    void TaskService.update(bizId, { result: facts }, { unlessEnded: true }),
}
