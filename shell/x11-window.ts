/** One of the browser's windows on X11: unseen until it is shown, without frame, above others, with a rounded outline. */
import x11 from 'x11'
import type { NativeWindow, SizeLimits, WindowLook } from './native'
import type { Size } from './types'
import { makeIcon } from './x11-icon'
import { makeGuest, shapeDelay, type Guest, type GuestTools } from './x11-guest'

/** Names that the window system turns into numbers. */
export const atomNames = [
  'UTF8_STRING',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_WM_ICON',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_USER_TIME',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_NORMAL',
  '_NET_WM_WINDOW_TYPE_NOTIFICATION',
  '_NET_WM_WINDOW_TYPE_SPLASH',
] as const

const cornerRadius = 10
/** Without a move for so many milliseconds, a window has come to rest. */
const restingTime = 200
/** The mouse's first button, among all that `QueryPointer` tells to be pressed. */
const firstButton = 256
const windowEvents = x11.eventMask.StructureNotify! | x11.eventMask.PropertyChange!
const guestEvents = ['FocusChange', 'EnterWindow', 'LeaveWindow'].reduce(
  (mask, name) => mask | x11.eventMask[name]!,
  windowEvents,
)

export interface CaughtWindow extends NativeWindow {
  id: number
  event(event: any): void
  /** In pixels of the screen. */
  size(): Size
  /** The windows within this one. */
  guests: Set<Guest>
}

export interface WindowTools extends GuestTools {
  root: number
  /** The window, never shown, in which those wait that nobody may see yet. */
  pen: number
  atom: Record<(typeof atomNames)[number], number>
  call<T>(request: (done: (error: unknown, result: T) => boolean) => void): Promise<T>
}

/** Takes a window that the browser has just made, and holds it back until it is shown. */
export function makeX11Window(tools: WindowTools, id: number): CaughtWindow {
  const { X, shape, root, pen, atom, set, call, scale } = tools
  // Without a background the screen stays as it was until the browser has drawn: no flash when the window appears.
  X.ChangeWindowAttributes(id, { backgroundPixmap: 0, eventMask: windowEvents })
  hold()
  let look: WindowLook | undefined
  let size = { width: 1, height: 1 }
  let penned = true
  let mapped = false
  let onMapped = () => {}
  let states: number[] = []
  /** How large the window was when it was hidden. */
  let keptStates: number[] = []
  let onFullScreen = (_full: boolean) => {}
  let onPlaced = () => {}
  let shapeTimer: NodeJS.Timeout | undefined
  let restTimer: NodeJS.Timeout | undefined
  let guest: Guest | undefined
  const icon = makeIcon(tools, id)

  function hold() {
    X.ReparentWindow(id, pen, 0, 0)
    // A window manager that was about to take the window drops the browser's wish to map it.
    X.MapWindow(id)
  }

  function applyShape() {
    shape.Rectangles(
      shape.Op.Set,
      shape.Kind.Bounding,
      id,
      0,
      0,
      roundedOutline(size.width, size.height, cornerRadius * scale()),
    )
  }

  /** Window managers forget the states of a hidden window, so they are told again at each show. */
  function applyStates(focus: boolean) {
    if (!look) return
    const wanted = [
      ...keptStates,
      ...(look.alwaysOnTop ? [atom._NET_WM_STATE_ABOVE] : []),
      ...(look.skipTaskbar ? [atom._NET_WM_STATE_SKIP_TASKBAR, atom._NET_WM_STATE_SKIP_PAGER] : []),
    ]
    set(id, atom._NET_WM_STATE, X.atoms.ATOM, wanted)
    // Time 0 tells the window manager to leave the focus where it is.
    if (focus) X.DeleteProperty(id, atom._NET_WM_USER_TIME)
    else set(id, atom._NET_WM_USER_TIME, X.atoms.CARDINAL, [0])
  }

  /** The browser does not notice when the window manager makes a window fill the screen. */
  async function readStates() {
    const { data } = await call<{ data: Buffer }>(done =>
      X.GetProperty(0, id, atom._NET_WM_STATE, X.atoms.ATOM, 0, 32, done),
    )
    states = Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4))
    onFullScreen(states.includes(atom._NET_WM_STATE_FULLSCREEN))
  }

  /** Tells that the window has been moved when nothing moves it any more, and the mouse does not hold it either. */
  function awaitRest() {
    clearTimeout(restTimer)
    restTimer = setTimeout(async () => {
      const { keyMask } = await call<{ keyMask: number }>(done => X.QueryPointer(root, done))
      if (keyMask & firstButton) awaitRest()
      else onPlaced()
    }, restingTime)
  }

  const window: CaughtWindow = {
    id,
    size: () => size,
    guests: new Set(),
    event(event) {
      if (guest) return guest.event(event)
      if (event.name === 'MapNotify') {
        mapped = true
        onMapped()
      }
      if (event.name === 'UnmapNotify') {
        mapped = false
        // Only a window manager that was late unmaps a window that we hold back. Unmapped, its page would not be drawn.
        if (penned) X.MapWindow(id)
      }
      // A busy window manager may also take the window out of our pen after all.
      if (event.name === 'ReparentNotify' && penned && event.parent !== pen) hold()
      if (event.name === 'PropertyNotify' && event.atom === atom._NET_WM_STATE) readStates().catch(() => {})
      if (event.name === 'PropertyNotify' && event.atom === atom._NET_WM_ICON) icon.keep().catch(() => {})
      if (event.name === 'ConfigureNotify') {
        size = { width: event.width, height: event.height }
        if (!penned) awaitRest()
      }
      for (const inner of window.guests) inner.hostEvent(event)
      if (look?.rounded && (event.name === 'ConfigureNotify' || event.name === 'MapNotify')) {
        clearTimeout(shapeTimer)
        shapeTimer = setTimeout(applyShape, shapeDelay)
      }
    },
    dress(next) {
      look = next
      if (!look.frame) set(id, atom._MOTIF_WM_HINTS, atom._MOTIF_WM_HINTS, [2, 0, 0, 0, 0])
      X.ChangeProperty(0, id, X.atoms.WM_CLASS, X.atoms.STRING, 8, `${look.className}\0${look.className}\0`)
      if (look.opacity < 1) set(id, atom._NET_WM_WINDOW_OPACITY, X.atoms.CARDINAL, [look.opacity * 0xffffffff])
      // As a splash, the window gets no tile where window managers give one to all others.
      const message = [atom._NET_WM_WINDOW_TYPE_NOTIFICATION, atom._NET_WM_WINDOW_TYPE_SPLASH]
      set(id, atom._NET_WM_WINDOW_TYPE, X.atoms.ATOM, look.focusable ? [atom._NET_WM_WINDOW_TYPE_NORMAL] : message)
    },
    icon: icon.set,
    limit: limits => set(id, X.atoms.WM_NORMAL_HINTS, X.atoms.WM_SIZE_HINTS, sizeHints(limits, scale())),
    parent: parent =>
      parent
        ? set(id, X.atoms.WM_TRANSIENT_FOR, X.atoms.WINDOW, [(parent as CaughtWindow).id])
        : X.DeleteProperty(id, X.atoms.WM_TRANSIENT_FOR),
    async show({ focus, at }) {
      if (penned && !mapped) await new Promise<void>(resolve => (onMapped = resolve))
      applyStates(focus)
      if (look?.rounded) applyShape()
      const shown = new Promise<void>(resolve => (onMapped = resolve))
      const appears = penned
      penned = false
      if (appears) {
        X.ReparentWindow(id, root, Math.round(at.x * scale()), Math.round(at.y * scale()))
        // Weston's window manager, as in WSL, takes a window that comes from another one for 10x10 pixels.
        X.ResizeWindow(id, size.width, size.height)
      } else X.MapWindow(id)
      await shown
      // A busy window manager may have chosen a place of its own.
      if (appears) window.move(at)
      if (focus) await window.focus()
    },
    async hide() {
      const large = [atom._NET_WM_STATE_MAXIMIZED_HORZ, atom._NET_WM_STATE_MAXIMIZED_VERT]
      keptStates = states.filter(state => large.includes(state))
      X.UnmapWindow(id)
      // Window managers expect this message besides the unmapping itself, which they see.
      X.SendEvent(root, 0, x11.eventMask.SubstructureRedirect! | x11.eventMask.SubstructureNotify!, {
        name: 'UnmapNotify',
        event: root,
        wid: id,
        fromConfigure: false,
      })
      await call(done => X.sync(done))
    },
    embed(parent, inset) {
      const host = parent as CaughtWindow
      penned = false
      for (const one of [id, host.id]) X.ChangeWindowAttributes(one, { eventMask: guestEvents })
      guest = makeGuest(tools, id, host, inset)
      host.guests.add(guest)
      return { cover: guest.cover, end: () => void host.guests.delete(guest!) }
    },
    move({ x, y }) {
      if (penned) return false
      X.MoveWindow(id, Math.round(x * scale()), Math.round(y * scale()))
      return true
    },
    onFullScreen: listener => (onFullScreen = listener),
    onPlaced: listener => (onPlaced = listener),
    leaveFullScreen: () =>
      X.SendClientMessage(root, id, atom._NET_WM_STATE, 32, [0, atom._NET_WM_STATE_FULLSCREEN, 0, 2]),
    async focus() {
      X.SendClientMessage(root, id, atom._NET_ACTIVE_WINDOW, 32, [2, 0, 0])
      await call(done => X.sync(done))
    },
  }
  return window
}

/** The property's fields are: flags, four unused ones, least width and height, greatest width and height, and others. */
function sizeHints({ minimum, fixed }: SizeLimits, scale: number): number[] {
  const userPosition = 1
  const least = minimum || fixed ? 16 : 0
  const greatest = fixed ? 32 : 0
  const size = fixed ?? minimum ?? { width: 0, height: 0 }
  const pixels = [size.width * scale, size.height * scale]
  return [userPosition | least | greatest, 0, 0, 0, 0, ...pixels, ...pixels, ...Array<number>(9).fill(0)]
}

/** One rectangle for the body, and one for each row of pixels in the rounded parts. */
function roundedOutline(width: number, height: number, most: number): number[][] {
  const radius = Math.min(Math.round(most), width >> 1, height >> 1)
  const rows = Array.from({ length: radius }, (_, row) => {
    const inset = Math.round(radius - Math.sqrt(radius ** 2 - (radius - row - 0.5) ** 2))
    return [row, height - 1 - row].map(y => [inset, y, width - 2 * inset, 1])
  })
  return [[0, radius, width, height - 2 * radius], ...rows.flat()]
}
