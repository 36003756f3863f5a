/** What users read about a model server: its kind and its functions. */
import { mdiApps, mdiCloudOutline, mdiFolderOutline } from '@mdi/js'
import type { ServerRecord } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { isComfyUI } from './record'

const kinds: Partial<Record<ServerRecord['type'], TextKey>> = {
  local: 'model.localModel',
  localDir: 'setting.localModelDir',
  remote: 'model.remoteModel',
}

/** Empty for a kind without a name of its own. */
export const typeLabel = ({ type }: ServerRecord) => (kinds[type] ? translate(kinds[type]) : '')

export function typeIcon(record: ServerRecord) {
  if (record.type === 'remote') return mdiCloudOutline
  return isComfyUI(record) ? mdiApps : mdiFolderOutline
}

const option = (value: string, key: TextKey) => ({
  value,
  /** Follows the language. */
  get label() {
    return translate(key)
  },
})

export const serverFunctionOptions = [
  { value: 'comfyui', label: 'ComfyUI' },
  option('soundTts', 'voice.synthesis'),
  option('soundClone', 'voice.clone'),
  option('videoGen', 'avatar.digitalHuman'),
  option('asr', 'voice.recognition'),
  option('textToImage', 'model.txt2img'),
  option('imageToImage', 'model.img2img'),
  option('textToVideo', 'model.txt2video'),
  option('imageToVideo', 'model.img2video'),
  option('live', 'avatar.smartLive'),
  option('general', 'model.general'),
]

/** A function that we do not know goes by its own name. */
const serverFunctionLabel = (name: string) => serverFunctionOptions.find(({ value }) => value === name)?.label ?? name

export const serverFunctionLabels = (names: string[]) => names.map(serverFunctionLabel)

/** One text about the server and each of its functions. It comes from outside: filter it before it is shown. */
export function serverContentHtml(server: { content?: string; functions?: Record<string, { content?: string }> }) {
  const functions = Object.entries(server.functions ?? {})
    .filter(([, about]) => about?.content)
    .map(([name, about]) => `<p><b>${serverFunctionLabel(name)}</b></p>${about.content}`)
  return [server.content, ...functions].filter(Boolean).join('\n')
}
