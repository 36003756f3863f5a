/** What outside programs may leave out of speech, whether it is all of a task or a part of it. */
import type { TaskKind } from '../task/runtime'
import { findNamed } from '../lib/named'
import { speechValue } from '../model/value'
import { SoundVoiceService } from './voice'

/** With one of these a program has said itself what is to speak, whatever voice it names beside it. */
const ownValues = ['serverName', 'ttsServerKey', 'cloneServerKey', 'promptUrl']

export const outsideSpeech = {
  model: ({ type, ttsServerKey, cloneServerKey }) =>
    type === 'SoundClone'
      ? { functionName: 'soundClone', serverKey: cloneServerKey }
      : { functionName: 'soundTts', serverKey: ttsServerKey },

  async complete(ask, param) {
    const named = ask.voiceId || ask.cloneVoiceId
    if (!named || ownValues.some(name => ask[name])) {
      const type = ask.type ?? (ask.promptUrl || ask.cloneServerKey ? 'SoundClone' : 'SoundTts')
      return { ...speechValue(type, param), ...ask, type }
    }
    const voice = findNamed(await SoundVoiceService.list(), named, ({ title }) => title)
    const value = SoundVoiceService.buildModelConfig(voice, ask.text)
    const own = value.type === 'SoundClone' ? 'cloneParam' : 'ttsParam'
    const settings = { ...voice.content.param, ...param, ...ask[own] }
    return { ...ask, ...value, [own]: settings, voiceId: voice.id, promptTitle: voice.title }
  },
} satisfies TaskKind['outside']
