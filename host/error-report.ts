/** Reports the host's own failures, from installed builds only. */
import { createErrorReporter } from '../contract/error-report'
import { platformUUID } from '../service/platform'
import { buildInfo, packaged } from './env'

let reporter: ReturnType<typeof createErrorReporter> | undefined

export function report(message: string, stack?: string) {
  if (!packaged()) return
  // The machine's id takes a program to find out.
  reporter ??= createErrorReporter({
    path: '/main',
    device: platformUUID() || 'unknown',
    buildId,
  })
  reporter({ msg: message, stack })
}

/** A report about a failure must not fail. */
function buildId() {
  try {
    return buildInfo().buildId
  } catch {
    return ''
  }
}
