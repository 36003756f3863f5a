/** What the user has chosen for a live. */
import { recordOf } from '../../contract/data'

type Order = 'order' | 'random'

export interface LiveConfig {
  /** Moves the lips. */
  model: 'wav2lip' | 'wav2lip384'
  /** An avatar that speaks, or its voice alone. */
  mode: 'avatar' | 'audio'
  /** Pixels. */
  avatar: { width: number; height: number; avatarId: number }
  /** A second stream, with the looped videos of the knowledge. */
  video: { enable: boolean; width: number; height: number }
  config: {
    flowVideoMode: Order
    flowTalkMode: Order
    /** Seconds between two talks. */
    flowTalkDelayMin: number
    flowTalkDelayMax: number
    /** Speaks while no voice is chosen. */
    ttsProvider: string
    ttsProviderParam: Record<string, unknown>
    ttsProviderSetting: Record<string, unknown>
    /** 0 for none. */
    voiceId: number
    /** Stands in for a name that cannot be spoken. */
    eventDefaultUsername: string
    /** Seconds in which a viewer who comes again is not greeted. */
    eventEnterIgnoreSecond: number
    liveMonitorType: string
    liveMonitorUrl: string
  }
}

export const defaultConfig = (): LiveConfig => ({
  model: 'wav2lip',
  mode: 'avatar',
  avatar: { width: 720, height: 720, avatarId: 0 },
  video: { enable: false, width: 1280, height: 800 },
  config: {
    flowVideoMode: 'order',
    flowTalkMode: 'order',
    flowTalkDelayMin: 5,
    flowTalkDelayMax: 10,
    ttsProvider: '',
    ttsProviderParam: {},
    ttsProviderSetting: {},
    voiceId: 0,
    eventDefaultUsername: '宝子',
    eventEnterIgnoreSecond: 120,
    liveMonitorType: 'douyin',
    liveMonitorUrl: '',
  },
})

/** The stored values over the defaults. What is empty, 0 or false takes its default again. */
export function restoreConfig(stored: unknown) {
  const config = defaultConfig()
  adopt(config, recordOf(stored))
  return config
}

function adopt(target: Record<string, any>, stored: Record<string, any>) {
  for (const [name, value] of Object.entries(target)) {
    if (!stored[name]) continue
    const isGroup = Object.keys(recordOf(value)).length > 0
    if (isGroup) adopt(value, recordOf(stored[name]))
    else if (typeof stored[name] === typeof value) target[name] = stored[name]
  }
}
