/** What a node shows of the models that are chosen at it, a tag each. */
import { translate } from '../lang'
import type { ModelFormValue, SoundGenerateFormValue } from '../model/value'
import { describeValues } from '../server/paramForm'

/** The chosen server, and what it is given. */
export function describeModel(value?: Pick<ModelFormValue, 'serverTitle' | 'serverVersion' | 'param'>) {
  if (!value) return []
  const { serverTitle, serverVersion, param } = value
  const given = describeValues(param ?? {}).map(({ label, text }) => `${label} ${text}`)
  return [...(serverTitle ? [`${serverTitle} v${serverVersion}`] : []), ...given]
}

export function describeVoice(value?: SoundGenerateFormValue) {
  if (!value) return []
  const { type, promptTitle, ttsParam, cloneParam } = value
  const isClone = type === 'SoundClone'
  return [
    translate(isClone ? 'voice.clone' : 'voice.synthesis'),
    ...(promptTitle ? [promptTitle] : []),
    ...describeModel({ ...value, param: (isClone ? cloneParam : ttsParam) ?? {} }),
  ]
}
