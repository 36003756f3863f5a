/** Reports the host's own failures, from installed builds only. */
import { createErrorReporter } from '../contract/error-report'
import { platformUUID } from '../service/platform'
import { packaged } from './env'

let reporter: ReturnType<typeof createErrorReporter> | undefined

export function report(message: string, stack?: string) {
  if (!packaged()) return
  // The machine's id takes a program to find out.
  reporter ??= createErrorReporter({
    path: '/main',
    device: platformUUID() || 'unknown',
    buildId: () => process.env.VELMORA_BUILD_ID ?? '',
  })
  reporter({ msg: message, stack })
}
