/** The windows that are open. */
import type { DesktopWindow } from '../shell/types'

interface OpenWindow {
  name: string
  window: DesktopWindow
  /** What its page was told to show. */
  data: object
}

export const runtime: {
  mainWindow: DesktopWindow | null
  /** The stand-alone windows, the newest last. Several can have the same name. */
  windows: OpenWindow[]
} = { mainWindow: null, windows: [] }

/** An empty name means the main window. Of several with the name, the one that asks means itself. */
export function windowByName(name: string | null | undefined, from: DesktopWindow | null = null): DesktopWindow | null {
  if (!name || name === 'main') return runtime.mainWindow
  const named = runtime.windows.filter(entry => entry.name === name).map(({ window }) => window)
  return named.find(window => window === from) ?? named.at(-1) ?? null
}
