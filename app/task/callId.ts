/** The id that a model call carries, so that the server's events find their way back to the task. */
import { Fault } from '../../contract/fault'

export const generateTaskId = (biz: string, bizId: number | string) => `${biz}_${bizId}`

export function parseTaskId(id: string) {
  const [biz, ...rest] = id.split('_')
  if (!rest.length) throw new Fault('InvalidTaskId')
  return { biz, bizId: rest.join('_') }
}

const synthesis = ['SoundTts', 'SoundClone']

/** The task that a call works for, if its id names one. Calls that speak name the kind of voice, not the task kind. */
export function taskOfCall(id?: string) {
  if (!id?.includes('_')) return null
  const { biz, bizId } = parseTaskId(id)
  return { biz: synthesis.includes(biz) ? 'SoundGenerate' : biz, bizId }
}
