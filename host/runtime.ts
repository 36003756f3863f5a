/** The windows that are open. */
import type { DesktopWindow } from '../shell/types'

export const runtime: {
  mainWindow: DesktopWindow | null
  /** The page windows by name; the main window is not among them. */
  windows: Map<string, DesktopWindow>
} = { mainWindow: null, windows: new Map() }

/** An empty name means the main window. */
export function windowByName(name: string | null | undefined): DesktopWindow | null {
  return (!name || name === 'main' ? runtime.mainWindow : runtime.windows.get(name)) ?? null
}
