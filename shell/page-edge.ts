/**
 * The edge of a window without a system frame, by which the mouse resizes it. Goes to the page as text, like
 * `connectPage`, and may use nothing from outside itself.
 */
import type { Ask } from './page-start'
import type { Bounds, Size } from './types'

/** Which side the mouse holds: -1 is left or top, 1 is right or bottom, 0 is neither. */
export interface Hold {
  x: number
  y: number
}

/** The sides of a window, measured from the upper left of the screen. */
export interface Sides {
  left: number
  top: number
  right: number
  bottom: number
}

/** At its least size the window stays where the mouse does not hold it. */
export function heldBounds({ left, top, right, bottom }: Sides, hold: Hold, minimum: Size): Bounds {
  const width = Math.max(right - left, minimum.width)
  const height = Math.max(bottom - top, minimum.height)
  return { x: hold.x < 0 ? right - width : left, y: hold.y < 0 ? bottom - height : top, width, height }
}

export function drawEdge(ask: Ask) {
  const edge = document.createElement('div')
  edge.style.cssText = `position: fixed; inset: 0; z-index: 2147483647; pointer-events: none;
    display: grid; grid-template: 4px 1fr 4px / 4px 1fr 4px`
  for (const y of [-1, 0, 1]) for (const x of [-1, 0, 1]) edge.append(makeHandle({ x, y }))
  const root = document.createElement('div')
  root.attachShadow({ mode: 'closed' }).append(edge)
  addEventListener('DOMContentLoaded', () => document.documentElement.append(root))

  // A window that fills the screen has no edge to hold.
  const adapt = () => (root.hidden = innerWidth >= screen.availWidth && innerHeight >= screen.availHeight)
  addEventListener('resize', adapt)
  adapt()

  function makeHandle(hold: Hold) {
    const handle = document.createElement('div')
    const { x, y } = hold
    if (!x && !y) return handle
    const cursor = x && y ? (x === y ? 'nwse' : 'nesw') : x ? 'ew' : 'ns'
    handle.style.cssText = `pointer-events: auto; cursor: ${cursor}-resize`
    // A corner is easier to hit than the edge is thick.
    if (x && y)
      handle.style.cssText += `; width: 10px; height: 10px; place-self: ${y < 0 ? 'start' : 'end'} ${x < 0 ? 'start' : 'end'}`
    handle.onpointerdown = press => press.button === 0 && resize(handle, hold, press)
    return handle
  }

  function resize(handle: HTMLElement, hold: Hold, press: PointerEvent) {
    const { screenX: left, screenY: top, outerWidth: width, outerHeight: height } = window
    let wanted: Sides | null = null
    let busy = false
    async function follow() {
      if (busy) return
      busy = true
      while (wanted) {
        const sides = wanted
        wanted = null
        await ask('desktop:resize', [sides, hold])
      }
      busy = false
    }
    handle.setPointerCapture(press.pointerId)
    handle.onpointermove = ({ screenX, screenY }) => {
      const right = screenX - press.screenX
      const down = screenY - press.screenY
      wanted = {
        left: left + (hold.x < 0 ? right : 0),
        top: top + (hold.y < 0 ? down : 0),
        right: left + width + (hold.x > 0 ? right : 0),
        bottom: top + height + (hold.y > 0 ? down : 0),
      }
      void follow()
    }
    handle.onlostpointercapture = () => (handle.onpointermove = null)
  }
}
