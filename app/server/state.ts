/** What users see of a model server's state: a word, and the colour that goes with it. */
import { translate, type TextKey } from '../lang'
import { EnumServerStatus, type ServerRuntime } from './record'

export interface Watched {
  status: string
  autoStart?: boolean | null
  runtime?: Partial<ServerRuntime>
}

type Tone = 'idle' | 'busy' | 'good' | 'ending' | 'bad' | 'note'

const states: Record<string, [Tone, TextKey]> = {
  stopped: ['idle', 'status.stopped'],
  starting: ['busy', 'service.starting'],
  running: ['good', 'status.running'],
  stopping: ['ending', 'common.stopping'],
  error: ['bad', 'common.error'],
}

export function serverState({ status, autoStart, runtime }: Watched): { tone: Tone; label: string } {
  const isWorking = runtime?.autoStartStatus === EnumServerStatus.RUNNING
  if (autoStart && !isWorking) return { tone: 'note', label: translate('setting.autoStart') }
  const state = states[autoStart ? 'running' : status]
  return state ? { tone: state[0], label: translate(state[1]) } : { tone: 'idle', label: 'Unknown' }
}

/** While it is busy, a server's settings stay as they are. */
export function isBusy({ status, autoStart, runtime }: Watched): boolean {
  if (autoStart) return runtime?.autoStartStatus === EnumServerStatus.RUNNING
  return status !== EnumServerStatus.STOPPED && status !== EnumServerStatus.ERROR
}
