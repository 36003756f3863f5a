import type { Component } from 'vue'
import type { TextKey } from '../lang'

/** A page of the main window. */
export interface AppPage {
  path: string
  /** Its entry in the navigation. A page without one lights the entry whose path its own begins with. */
  entry?: { icon: string; label: TextKey }
  load: () => Promise<{ default: Component }>
}
