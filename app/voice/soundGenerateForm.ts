/** What the form for speech gives, from the user's choices. What keeps it from being used is thrown as a text to show. */
import { Fault } from '../../contract/fault'
import { translate, type TextKey } from '../lang'
import { FileUtil } from '../lib/file'
import { useServerStore } from '../server/store'
import { EnumServerStatus, type AnyServerRecord } from '../server/record'
import type { SoundGenerateFormValue } from '../model/value'
import { SoundVoiceService, type VoiceContent } from './voice'

/**
 * Answers the fault instead of throwing it. With `throw` at the call, TypeScript knows that the
 * code after it has a server or a voice.
 */
const refuse = (key: TextKey) => new Fault(translate(key))

/** The server, which must be ready to speak. */
function runningServer(server: AnyServerRecord | undefined) {
  if (!server) throw refuse('hint.selectVoiceModel')
  // Every status but RUNNING is refused, so a server that is still starting does not pass either.
  if (server.status !== EnumServerStatus.RUNNING) throw refuse('error.voiceModelNotStarted')
  const { name, title, version } = server
  return { serverName: name, serverTitle: title, serverVersion: version }
}

/**
 * The lookup goes by the name and version stored in the voice, while the title handed on is the
 * one the server has now.
 */
const serverOfVoice = ({ serverName, serverVersion }: VoiceContent) =>
  runningServer(useServerStore().getByNameVersion(serverName, serverVersion))

async function checkRecording(recording?: string) {
  // Absent, empty and http(s) addresses pass without a check. Only a local recording is looked for
  // on the disk.
  if (!recording || /^https?:/i.test(recording)) return
  if (!(await $mapi.file.exists(FileUtil.urlToPath(recording)))) throw refuse('sound.timbreAudioNotFound')
}

/**
 * Not async: a refused server throws here at once, while the two functions below reject their
 * promise.
 */
export const synthesisValue = (serverKey: string, ttsParam: Record<string, any>): SoundGenerateFormValue => ({
  type: 'SoundTts',
  ttsServerKey: serverKey,
  ...runningServer(useServerStore().getByKey(serverKey)),
  ttsParam,
})

export async function cloneValue(voiceId: number): Promise<SoundGenerateFormValue> {
  const voice = await SoundVoiceService.get(voiceId)
  if (!voice) throw refuse('soundVoice.selectRequired')
  const { type, serverKey, param = {}, promptUrl = '', promptText = '' } = voice.content
  if (type !== 'clone') throw refuse('soundVoice.cloneRequired')
  // The server is checked before the recording, so when both are missing the user hears about the
  // server first.
  const server = serverOfVoice(voice.content)
  await checkRecording(promptUrl)
  return {
    type: 'SoundClone',
    cloneVoiceId: voiceId,
    cloneServerKey: serverKey,
    ...server,
    cloneParam: param,
    promptId: 0,
    promptTitle: voice.title ?? '',
    promptUrl,
    promptText,
  }
}

/** Everything from one saved voice, of either type. The caller adds the text. */
export async function voiceValue(voiceId: number): Promise<SoundGenerateFormValue> {
  const voice = await SoundVoiceService.get(voiceId)
  // One check for three cases: no such voice, a voice without content, and one whose server name
  // is empty.
  if (!voice?.content?.serverName) throw refuse('soundVoice.selectRequired')
  const server = serverOfVoice(voice.content)
  // A voice of type `tts` has no recording to look for.
  if (voice.content.type === 'clone') await checkRecording(voice.content.promptUrl)
  const config = SoundVoiceService.buildModelConfig(voice, '')
  return { ...config, voiceId: voice.id, ...server, promptTitle: voice.title ?? '' }
}
