/**
 * A window inside another one: a page of the web within a page of ours. For the window manager there is only the outer
 * one, so the keys must be led to the inner one by hand: else they go wherever the pointer is.
 */
import type { Bounds, Inset, Size } from './types'

export interface Guest {
  event(event: any): void
  /** Hears what happens to the outer window. */
  hostEvent(event: any): void
  /** While it is covered, the outer page shows; holes let single parts of that page through. */
  cover(covered: boolean, holes?: Bounds[]): void
}

export interface GuestTools {
  X: any
  shape: any
  /** Sets a property of a window. */
  set(window: number, name: number, type: number, values: number[]): void
  /** Pixels of the screen for one of a page. */
  scale(): number
}

/** The browser resets the outline shortly after a window has appeared, moved or changed its size. In milliseconds. */
export const shapeDelay = 60

export function makeGuest(
  { X, shape, set, scale }: GuestTools,
  id: number,
  host: { id: number; size(): Size },
  inset: Inset,
): Guest {
  /** Whether the pointer is over the guest, and whether it has the keyboard's focus. */
  let [over, focused] = [false, false]
  let covered = true
  let holes: number[][] = []
  /** The place and size that we gave the guest last. A page may have moved its window itself. */
  let kept = ''
  const cut = (how: number, parts: number[][]) => shape.Rectangles(how, shape.Kind.Bounding, id, 0, 0, parts)
  const takeFocus = () => void (covered || X.SetInputFocus(id, 2))

  function put() {
    const [x, y, right, bottom] = [inset.left, inset.top, inset.right, inset.bottom].map(at => Math.round(at * scale()))
    const size = host.size()
    const [width, height] = [Math.max(1, size.width - x! - right!), Math.max(1, size.height - y! - bottom!)]
    kept = String([x, y, width, height])
    X.ConfigureWindow(id, { x, y, width, height })
    setTimeout(() => {
      cut(shape.Op.Set, [[0, 0, 32767, 32767]])
      cut(shape.Op.Subtract, holes)
    }, shapeDelay)
  }

  X.ReparentWindow(id, host.id, 0, 0)
  X.UnmapWindow(id)
  return {
    event({ name, mode, sameScreenFocus, x, y, width, height }) {
      if (name === 'ConfigureNotify' && String([x, y, width, height]) !== kept) put()
      // In mode 1 the event only says that a menu has taken the pointer.
      if (/^(Enter|Leave)/.test(name) && mode !== 1) over = name === 'EnterNotify'
      else if (/^Focus/.test(name)) focused = name === 'FocusIn'
      else return
      if (over && !focused && sameScreenFocus & 1) takeFocus()
      // At a click the window manager focuses the outer window, which closes a list just opened; so that one declines.
      set(host.id, X.atoms.WM_HINTS, X.atoms.WM_HINTS, [1, over && focused ? 0 : 1, 0, 0, 0, 0, 0, 0, 0])
    },
    hostEvent({ name, detail }) {
      if (name === 'ConfigureNotify') put()
      if (name === 'FocusIn' && (detail === 0 || detail === 3 || (detail === 2 && over))) takeFocus()
    },
    cover(next, parts = []) {
      covered = next
      holes = parts.map(({ x, y, width, height }) => [x, y, width, height].map(at => Math.round(at * scale())))
      if (covered) return X.UnmapWindow(id)
      put()
      X.MapWindow(id)
      X.GetInputFocus((_error: unknown, { focus }: any) => void (focus === host.id && takeFocus()))
    },
  }
}
