/** Asks the cloud whether a task for one of its servers may run. Other servers need no asking. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { Dialog } from '../lib/dialog'
import { useServerStore } from '../server/store'

interface ServerOfTask {
  serverName?: string | null
  serverVersion?: string | null
}

/** Milliseconds. */
const readingTime = 3000

export const TaskCheck = {
  /** Answers false after it has told the user why not, or has led to the account. */
  async checkForTask({ serverName, serverVersion }: ServerOfTask): Promise<boolean> {
    const server = useServerStore().getByNameVersion(serverName ?? '', serverVersion ?? '')
    if (!server) throw new Fault('ServerNotFound')
    if (server.type !== 'cloud') return true
    Dialog.loadingOn(translate('status.submitting'))
    try {
      if (!(await $mapi.user.get()).user.id) {
        void $mapi.user.open()
        return false
      }
      const question = { model: serverName, version: serverVersion }
      const { code, msg, data } = await $mapi.user.apiPost('velmora/task/check', question, { throwException: false })
      if (!code) return true
      Dialog.tipError(msg)
      // The reason is read first.
      if (data?.type === 'CreditNotEnough') setTimeout(() => $mapi.user.open(), readingTime)
      return false
    } finally {
      Dialog.loadingOff()
    }
  },
}
