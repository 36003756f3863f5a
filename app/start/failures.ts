/** What nobody caught: noted for whoever drives the page, logged, and reported from installed builds. */
import { createErrorReporter } from '../../contract/error-report'
import { translate } from '../lang'
import { Dialog } from '../lib/dialog'
import { shownError } from '../lib/error'
import { noteError } from '../lib/testActions'
import { useSettingStore } from '../lib/settingStore'

export function catchFailures() {
  const setting = useSettingStore()
  const buildId = () => setting.buildInfo.buildId
  const report = createErrorReporter({ path: '/renderer', device: 'renderer', buildId })

  function take(failure: Parameters<typeof report>[0]) {
    noteError(failure.msg)
    // Whatever could not be stored looks as if it had been.
    if (shownError(failure.msg) === translate('error.diskFull')) Dialog.tipError(failure.msg)
    $mapi.log.error('Page.Failure', failure).catch(() => {})
    if (buildId() && buildId() !== 'Development') report(failure)
  }

  addEventListener('error', event => {
    const { message, error, filename: src, lineno: line, colno: col } = event
    // No failure: what could not be measured in this frame is measured in the next.
    if (message?.startsWith('ResizeObserver loop')) return
    take({ msg: message || String(event), stack: error?.stack, src, line, col })
  })
  addEventListener('unhandledrejection', ({ reason }) =>
    take(reason instanceof Error ? { msg: reason.message, stack: reason.stack } : { msg: String(reason) }),
  )
}
