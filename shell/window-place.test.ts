import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { WindowOptions } from './types'
import { makePlace } from './window-place'
import type { WindowParts } from './window-page'

const screen = { x: 0, y: 0, width: 1440, height: 900 }

test.each([
  ['slow', { width: 1200, height: 700 }],
  ['forgetful', {}],
])('a large window gets its own size back and is placed, also by a %s window manager', async (_, size) => {
  let window: any = { left: 0, top: 0, width: 1440, height: 900, windowState: 'maximized' }
  const display = { id: 0, bounds: screen, workArea: screen }
  const commands: Record<string, (params: any) => unknown> = {
    'Browser.getWindowForTarget': () => ({ windowId: 1 }),
    'Browser.getWindowBounds': () => ({ bounds: window }),
    // A large window goes nowhere.
    'Browser.setWindowBounds'({ bounds }) {
      if (bounds.windowState) void pause(400).then(() => (window = { ...window, ...size, ...bounds }))
      else if (window.windowState === 'normal') Object.assign(window, JSON.parse(JSON.stringify(bounds)))
    },
  }
  const parts = {
    browser: { send: async (method: string, params: object) => commands[method]!(params) },
    keeper: { displays: async () => [display] },
    here: async () => display,
    frame: { limit() {}, move: () => false },
  } as unknown as WindowParts
  const place = await makePlace(parts, { width: 1200, height: 700 } as WindowOptions, () => {})
  await place.restore()
  await place.center()
  expect(await place.getBounds()).toEqual({ x: 120, y: 100, width: 1200, height: 700 })
})
