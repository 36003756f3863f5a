/** Asks the cloud whether a task for one of its servers may run. Servers of this machine need no asking. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { Dialog } from '../lib/dialog'
import { useServerStore } from '../server/store'

interface ServerOfTask {
  serverName?: string | null
  serverVersion?: string | null
}

export const TaskCheck = {
  /** Answers false after it has told the user why not. */
  async checkForTask({ serverName, serverVersion }: ServerOfTask): Promise<boolean> {
    const server = useServerStore().getByNameVersion(serverName ?? '', serverVersion ?? '')
    if (!server) throw new Fault('ServerNotFound')
    if (server.type !== 'cloud') return true
    Dialog.loadingOn(translate('status.submitting'))
    try {
      const question = { model: serverName, version: serverVersion }
      const { code, msg } = await $mapi.user.apiPost('velmora/task/check', question, { throwException: false })
      if (code) Dialog.tipError(msg)
      return !code
    } finally {
      Dialog.loadingOff()
    }
  },
}
