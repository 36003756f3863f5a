/** Where one window stands and how large it is: no larger than the screen that it has come to. */
import { setTimeout as pause } from 'node:timers/promises'
import { displayOf, fitting, isInReach, middleOf } from './place'
import type { Bounds, Display, Size, WindowOptions } from './types'
import type { WindowParts } from './window-page'

const placingTime = 60
/** A window manager that has not taken a window's large size back by then will not. In milliseconds. */
const longestRestoring = 2000

export async function makePlace(
  { browser, keeper, targetId, frame, here }: WindowParts,
  { width, height, minWidth = 0, minHeight = 0, position, resizable }: WindowOptions,
  onFullScreen: (full: boolean) => void,
) {
  const [{ windowId }, displays, current] = await Promise.all([
    browser.send('Browser.getWindowForTarget', { targetId }),
    keeper.displays(),
    here(),
  ])
  const set = (bounds: object) => browser.send('Browser.setWindowBounds', { windowId, bounds })
  const read = async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds

  let display: Display = position ? displayOf({ ...position, width, height }, displays) : current
  let least: Size = { width: minWidth, height: minHeight }
  /** Where it is to appear. While it is held back, the browser may be wrong about its place. */
  let placed: Partial<Bounds> = {}
  let fullScreen = false
  /** Counts what the window was told last. Whoever is still centring it then lets go. */
  let wish = 0

  /** The least size, as far as the screen has room for it. A window that must fill it, some desktops do not maximise. */
  function minimum() {
    const { width, height } = display.workArea
    return fitting(least, { width: width - 1, height: height - 1 })
  }
  const limit = () =>
    frame.limit(resizable === false ? { fixed: fitting({ width, height }, display.workArea) } : { minimum: minimum() })

  const place = {
    minimum,
    /** The page tells it, and so does the window system, where it can. */
    changeFullScreen(full: boolean) {
      if (full === fullScreen) return
      fullScreen = full
      onFullScreen(full)
    },
    state: async () => (fullScreen ? 'fullscreen' : (await read()).windowState),
    minimize: () => (wish++, set({ windowState: 'minimized' })),
    maximize: () => (wish++, set({ windowState: 'maximized' })),
    async restore() {
      const large = await read()
      const wasLarge = fullScreen || /maximized|fullscreen/.test(large.windowState)
      if (fullScreen) frame.leaveFullScreen()
      await set({ windowState: 'normal' })
      if (!wasLarge) return
      // Until it has its own size again, nobody can place it.
      const isLarge = ({ width, height }: Size) => width === large.width && height === large.height
      for (const end = Date.now() + longestRestoring; Date.now() < end && isLarge(await read());)
        await pause(placingTime)
      // Some, such as that of Xfce, forget the size of a large window that is hidden.
      if (isLarge(await read())) await set(fitting({ width, height }, display.workArea))
    },
    async getBounds(): Promise<Bounds> {
      const { left, top, width, height } = await read()
      return { x: left, y: top, width, height }
    },
    async setBounds({ x, y, width, height }: Partial<Bounds>) {
      // Moved by the browser, a window would grow wherever a pixel of the page is not a whole number of the screen's.
      if (x !== undefined && y !== undefined && !width && !height && frame.move({ x, y })) return
      if (x !== undefined && y !== undefined) placed = { x, y }
      await set({ left: x, top: y, width, height })
    },
    async center() {
      const own = ++wish
      // Right after a change of state, browser and window manager still place the window themselves.
      for (let tries = 0, steady = 0; tries < 10 && steady < 3; tries++) {
        const bounds = await place.getBounds()
        if (own !== wish) return
        const size = fitting(bounds, display.workArea)
        const middle = middleOf(display.workArea, size)
        const fits = size.width === bounds.width && size.height === bounds.height
        const isThere = tries && fits && bounds.x === middle.x && bounds.y === middle.y
        steady = isThere ? steady + 1 : 0
        if (!isThere) await place.setBounds(fits ? middle : { ...middle, ...size })
        await pause(placingTime)
      }
    },
    async setMinimumSize(width: number, height: number) {
      least = { width, height }
      limit()
    },
    appearance: async () => ({ ...(await place.getBounds()), ...placed }),
    /** Follows the window to another screen, and makes it as small as that one. */
    async follow() {
      const [bounds, displays] = await Promise.all([place.getBounds(), keeper.displays()])
      const next = displayOf(bounds, displays)
      if (JSON.stringify(next) === JSON.stringify(display)) return
      display = next
      limit()
      const { width, height } = fitting(bounds, display.workArea)
      if (width < bounds.width || height < bounds.height) await recenter()
    },
    /** Brings it back from where no screen is any more. */
    async bringBack() {
      await place.follow()
      if (!isInReach(await place.getBounds(), display)) await recenter()
    },
  }
  /** In another state its place and size are the window manager's. */
  const recenter = async () => void ((await place.state()) === 'normal' && (await place.center()))

  limit()
  const size = fitting({ width, height }, display.workArea)
  await place.setBounds({ ...size, ...(position ?? middleOf(display.workArea, size)) })
  return place
}
