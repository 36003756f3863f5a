/** The video of the person whom a task makes speak. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { isWebAddress } from '../lib/file'

/** Templates may be deleted while tasks wait: that is said before a model is paid. */
export async function avatarClip(url?: string) {
  if (url && (isWebAddress(url) || (await $mapi.file.exists(url)))) return url
  throw new Fault(translate('error.avatarGone'))
}
