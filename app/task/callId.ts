/** The id that a model call carries, so that the server's events find their way back to the task. */
import { Fault } from '../../contract/fault'

export const generateTaskId = (biz: string, bizId: number | string) => `${biz}_${bizId}`

export function parseTaskId(id: string) {
  const [biz, ...rest] = id.split('_')
  if (!rest.length) throw new Fault('InvalidTaskId')
  return { biz, bizId: rest.join('_') }
}

/** The id of the task row that a call works for, or the empty text. */
export const rowOfCall = (id?: string) => (id?.includes('_') ? parseTaskId(id).bizId : '')
