/** The one desktop, set when the browser is up. */
import type { Desktop } from '../shell/types'

export let desktop: Desktop

export function setDesktop(started: Desktop) {
  desktop = started
}
