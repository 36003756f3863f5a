/** The id that a model call carries, so that the server's events find their way back to the task. */
export const generateTaskId = (biz: string, bizId: number | string) => `${biz}_${bizId}`

const synthesis = ['SoundTts', 'SoundClone']

/** The task that a call works for, if its id names one. Calls that speak name the kind of voice, not the task kind. */
export function taskOfCall(id = '') {
  const [biz, ...rest] = id.split('_')
  if (!rest.length) return null
  return { biz: synthesis.includes(biz) ? 'SoundGenerate' : biz, bizId: rest.join('_') }
}
