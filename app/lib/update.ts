/** Looks for a newer version of the application, and leads to its download. */
import { AppConfig } from '../../contract/config'
import { textOf } from '../../contract/data'
import { translate } from '../lang'
import { Dialog } from './dialog'
import { VersionUtil } from './version'

/** Without `isAsked` it speaks up only when there is something new. */
export async function checkAppUpdate(isAsked = false) {
  if (!AppConfig.updaterUrl) return
  const { code, data } = await $mapi.updater.checkForUpdate()
  const version = code ? '' : textOf(data?.version)
  if (!version) {
    if (isAsked) Dialog.tipError(translate('update.checkFailed'))
  } else if (VersionUtil.le(version, AppConfig.version)) {
    if (isAsked) Dialog.tipSuccess(translate('update.alreadyLatest'))
  } else void offer(version)
}

async function offer(version: string) {
  await Dialog.confirm(translate('update.newVersionFound', { version }))
  await $mapi.app.openExternal(AppConfig.downloadUrl)
}
