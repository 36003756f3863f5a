/** The model server that a speech vendor's service becomes. */
import { generateServerKey, type ServerRecord } from '../../contract/record'
import { voiceField, type ApiVoiceConfig, type SpeechVendor } from '../../contract/speech-vendor'
import { translate } from '../lang'
import { StringUtil } from '../lib/text'

export type VendorValues = Partial<Record<'apiKey' | 'model', string>>

export const apiConfigOf = ({ id, defaultVoice, fields }: SpeechVendor, values: VendorValues): ApiVoiceConfig => ({
  provider: id,
  defaultVoice,
  ...Object.fromEntries(fields.map(({ name }) => [name, values[name] ?? ''])),
})

/** Its list of voices comes with the server's own answer; here stands the one that is always there. */
export function apiServerRecord(vendor: SpeechVendor, title: string, apiConfig: ApiVoiceConfig): ServerRecord {
  const name = `api-voice-${vendor.id}-${StringUtil.random(6)}`
  const version = '1.0.0'
  const { defaultVoice } = vendor
  const param = [voiceField(translate('speech.voice'), [{ value: defaultVoice, label: defaultVoice }], defaultVoice)]
  return {
    key: generateServerKey({ name, version }),
    name,
    title,
    version,
    type: 'api',
    autoStart: true,
    functions: ['soundTts'],
    localPath: name,
    apiConfig,
    settings: [],
    setting: {},
    config: { name, version, title, functions: { soundTts: { param } }, apiConfig },
  }
}
