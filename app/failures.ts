/** What nobody caught: noted for whoever drives the page, logged, and reported from installed builds. */
import { createErrorReporter } from '../contract/error-report'
import { useSettingStore } from './setting/store'
import { noteError } from './lib/testActions'

export function catchFailures() {
  const setting = useSettingStore()
  const buildId = () => setting.buildInfo.buildId
  const report = createErrorReporter({ path: '/renderer', device: 'renderer', buildId })

  function take(failure: Parameters<typeof report>[0]) {
    noteError(failure.msg)
    $mapi.log.error('Page.Failure', failure).catch(() => {})
    if (buildId() && buildId() !== 'Development') report(failure)
  }

  addEventListener('error', event => {
    const { message, error, filename: src, lineno: line, colno: col } = event
    take({ msg: message || String(event), stack: error?.stack, src, line, col })
  })
  addEventListener('unhandledrejection', ({ reason }) =>
    take(reason instanceof Error ? { msg: reason.message, stack: reason.stack } : { msg: String(reason) }),
  )
}
