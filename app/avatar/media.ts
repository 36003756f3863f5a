/** What an avatar video is made of. Files may be deleted while tasks wait: that is said before a model is paid. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { isWebAddress } from '../lib/file'
import { TaskService } from '../task/service'

const audioExtensions = ['wav', 'mp3', 'flac', 'ogg', 'aac', 'm4a', 'wma']

const isThere = async (file: string) => isWebAddress(file) || (await $mapi.file.exists(file))

export interface AskedAvatar {
  /** Nothing for a video that is no saved avatar: outside programs may name any. */
  videoTemplateId?: number
  videoTemplateUrl?: string
}

/** The video of the person who speaks. */
export async function avatarClip({ videoTemplateId, videoTemplateUrl: url }: AskedAvatar) {
  if (url && (await isThere(url))) return url
  throw new Fault(url && !videoTemplateId ? `FileNotFound: ${url}` : translate('error.avatarGone'))
}

/** The sound that the person speaks: of an earlier synthesis task, or a file of the user. */
export async function avatarAudio(asked: Record<string, any>): Promise<string> {
  const { soundType, soundGenerateId, soundGenerateUrl, soundCustomFile } = asked
  const spoken = async () => soundGenerateUrl || (await TaskService.get(soundGenerateId))?.result.url
  const audio = soundType === 'soundGenerate' ? await spoken() : soundCustomFile
  const extension = /\.([a-z\d]+)$/i.exec((audio ?? '').replace(/[?#].*/s, ''))?.[1].toLowerCase()
  if (extension && !audioExtensions.includes(extension))
    throw new Error(`audio format not supported: .${extension}, expected ${audioExtensions.join('/')}`)
  if (!audio || !(await isThere(audio))) throw new Error('AudioFileEmpty')
  return audio
}
