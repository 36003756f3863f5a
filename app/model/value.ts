/** What the forms of model functions give, as it is kept in a task's `modelConfig` and in workflow nodes. */
export interface ModelFormValue {
  type: string
  serverKey: string
  serverName: string
  serverTitle: string
  serverVersion: string
  comfyuiName?: string
  param: Record<string, any>
}

/** Speech of a synthesis server, or of a cloned voice with its recording. */
export interface SoundGenerateFormValue {
  type: 'SoundTts' | 'SoundClone'
  serverName: string
  serverTitle: string
  serverVersion: string
  ttsServerKey?: string
  ttsParam?: Record<string, any>
  cloneServerKey?: string
  cloneParam?: Record<string, any>
  cloneVoiceId?: number
  voiceId?: number
  promptId?: number
  promptTitle?: string
  promptUrl?: string
  promptText?: string
  text?: string
}

/** Each of the two ways to speak has a field of its own for the model's parameters. */
export const speechValue = (type: unknown, param: object) =>
  type === 'SoundClone' ? { type, cloneParam: param } : { type: 'SoundTts', ttsParam: param }

/** One recognised sentence; times in milliseconds. */
export interface AsrRecord {
  start: number
  end: number
  text: string
}
