/** Follows the pointer from a press to its release, wherever in the window that is. */
import { onScopeDispose } from 'vue'

interface Drag {
  /** Pixels from where the pointer was pressed. */
  move(x: number, y: number): void
  /** After a move: the pointer was released, or has left `within`. */
  end?(x: number, y: number): void
  within?: Element | null
}

/** A hand is not quite still when it clicks. */
const slack = 3

export function usePointerDrag() {
  let stop = () => {}
  onScopeDispose(() => stop())

  return (press: PointerEvent, { move, end, within }: Drag) => {
    if (press.button) return
    // Without this the browser begins to select texts.
    press.preventDefault()
    stop()
    const hand = new AbortController()
    stop = () => hand.abort()
    let hasMoved = false
    const way = (event: Event) => {
      const { clientX, clientY } = event as PointerEvent
      return [clientX - press.clientX, clientY - press.clientY] as const
    }
    const follow = (event: Event) => {
      const [x, y] = way(event)
      hasMoved ||= Math.hypot(x, y) > slack
      if (hasMoved) move(x, y)
    }
    const release = (event: Event) => {
      stop()
      if (!hasMoved) return
      if (event.type === 'pointerleave') document.addEventListener('pointerup', swallowClick, { once: true })
      else swallowClick()
      end?.(...way(event))
    }
    const hear = (target: EventTarget, type: string, listener: (event: Event) => void) =>
      target.addEventListener(type, listener, { signal: hand.signal })
    hear(document, 'pointermove', follow)
    hear(document, 'pointerup', release)
    hear(document, 'pointercancel', release)
    if (within) hear(within, 'pointerleave', release)
  }
}

/** The browser takes the end of a drag for a click on what lies there. */
function swallowClick() {
  const swallow = (event: Event) => event.stopPropagation()
  window.addEventListener('click', swallow, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }))
}
