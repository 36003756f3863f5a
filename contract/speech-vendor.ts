/** The vendors whose speech synthesis can serve as a model: what they ask of the user, and the voices they offer. */
import type { FieldOption, ParamDefinition } from './record'

/** `title`, `defaultTitle`, and title and hint of a field are keys of texts. */
export interface SpeechVendor {
  id: string
  title: string
  /** Where the vendor tells how to get a key. */
  docs: string
  defaultTitle: string
  defaultVoice: string
  fields: VendorField[]
  voices: FieldOption[]
}

export interface VendorField {
  name: 'apiKey' | 'model'
  title: string
  placeholder: string
  required?: boolean
  secret?: boolean
  defaultValue?: string
}

/** What the user has entered for a vendor, and the vendor's id as `provider`. */
export interface ApiVoiceConfig {
  provider: string
  defaultVoice?: string
  apiKey?: string
  model?: string
  resourceId?: string
}

const voice = (value: string, label: string): FieldOption => ({ value, label })

const aliyunModel = 'qwen3-tts-flash'

/** The vendor has ended its first model. Servers that were added with it speak on: today's has the same voices. */
export const livingAliyunModel = (chosen?: string) => (!chosen || chosen === 'qwen-tts' ? aliyunModel : chosen)

export const speechVendors: SpeechVendor[] = [
  {
    id: 'volcengine',
    title: 'speech.volcengine',
    docs: 'https://www.volcengine.com/docs/6561',
    defaultTitle: 'speech.volcengineServer',
    defaultVoice: 'zh_female_vv_uranus_bigtts',
    fields: [
      { name: 'apiKey', title: 'API Key', placeholder: 'speech.volcengineKeyHint', required: true, secret: true },
    ],
    voices: [
      voice('zh_female_vv_uranus_bigtts', 'VV（女声）'),
      voice('zh_female_cancan_uranus_bigtts', '灿灿（女声）'),
      voice('zh_female_shuangkuaisisi_uranus_bigtts', '爽快思思（女声）'),
      voice('zh_female_tianmeixiaoyuan_uranus_bigtts', '甜美小源（女声）'),
      voice('zh_female_meilinvyou_uranus_bigtts', '魅力女友（女声）'),
      voice('zh_male_wennuanahu_uranus_bigtts', '温暖阿虎（男声）'),
      voice('zh_male_yangguangqingnian_uranus_bigtts', '阳光青年（男声）'),
    ],
  },
  {
    id: 'aliyun',
    title: 'speech.aliyun',
    docs: 'https://help.aliyun.com/zh/model-studio/qwen-tts',
    defaultTitle: 'speech.aliyunServer',
    defaultVoice: 'Cherry',
    fields: [
      { name: 'apiKey', title: 'API Key', placeholder: 'sk-…', required: true, secret: true },
      { name: 'model', title: 'model.model', placeholder: aliyunModel, defaultValue: aliyunModel },
    ],
    voices: [
      voice('Cherry', 'Cherry（女声）'),
      voice('Serena', 'Serena（女声）'),
      voice('Ethan', 'Ethan（男声）'),
      voice('Chelsie', 'Chelsie（女声）'),
    ],
  },
]

/** The field that chooses a voice. One that the vendor's list lacks stands first in it. */
export function voiceField(title: string, voices: FieldOption[], chosen = ''): ParamDefinition {
  const isListed = !chosen || voices.some(({ value }) => value === chosen)
  const options = isListed ? voices : [voice(chosen, chosen), ...voices]
  return { name: 'speaker', type: 'select', title, options, defaultValue: chosen || (options[0]?.value ?? '') }
}
