/** Moves a window without a system frame while the mouse holds its title. */

/** Pixels that the hand may tremble in a click. A click alone must not move the window, or make a large one small. */
const trembling = 4

export function useDragWindow(name: string, ignore = (_event: MouseEvent) => false) {
  return function onDragWindowMouseDown(press: MouseEvent) {
    if (press.button === 2 || ignore(press)) return
    // A maximised window takes its normal size when it is dragged, and stays under the pointer.
    const share = press.clientX / innerWidth

    const hand = new AbortController()
    const follow = async () => {
      if (hand.signal.aborted) return
      await $mapi.app.windowMove(name, { mouseX: share * innerWidth, mouseY: press.clientY })
      requestAnimationFrame(follow)
    }
    const begin = ({ screenX, screenY }: MouseEvent) => {
      if (Math.hypot(screenX - press.screenX, screenY - press.screenY) < trembling) return
      document.removeEventListener('mousemove', begin)
      requestAnimationFrame(follow)
    }
    document.addEventListener('mousemove', begin, { signal: hand.signal })
    document.addEventListener('mouseup', () => hand.abort(), { signal: hand.signal })
  }
}
