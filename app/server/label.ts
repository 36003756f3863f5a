/** What users read about a model server's functions. */
import { translate, type TextKey } from '../lang'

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
const serverFunctionLabel = (name: string) =>
  serverFunctionOptions.find(({ value }) => value === name)?.label ?? name

export const serverFunctionLabels = (names: string[]) => names.map(serverFunctionLabel)

/** One text about the server and each of its functions. It comes from outside: filter it before it is shown. */
export function serverContentHtml(server: { content?: string; functions?: Record<string, { content?: string }> }) {
  const functions = Object.entries(server.functions ?? {})
    .filter(([, about]) => about?.content)
    .map(([name, about]) => `<p><b>${serverFunctionLabel(name)}</b></p>${about.content}`)
  return [server.content, ...functions].filter(Boolean).join('\n')
}
