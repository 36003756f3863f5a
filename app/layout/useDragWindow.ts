/** Moves a window without a system frame while the mouse holds its title. */

/** The page's own size may differ by a little from one press to the next: a drag must not resize the window. */
const sizeTolerance = 5

export function useDragWindow(name: string, ignore = (_event: MouseEvent) => false) {
  const size = { width: 0, height: 0 }

  return function onDragWindowMouseDown(press: MouseEvent) {
    if (press.button === 2 || ignore(press)) return
    const { clientWidth, clientHeight } = document.body
    if (Math.abs(clientWidth - size.width) > sizeTolerance) size.width = clientWidth
    if (Math.abs(clientHeight - size.height) > sizeTolerance) size.height = clientHeight
    const grip = { mouseX: press.clientX, mouseY: press.clientY, ...size }

    const hand = new AbortController()
    const follow = async () => {
      if (hand.signal.aborted) return
      await $mapi.app.windowMove(name, grip)
      requestAnimationFrame(follow)
    }
    // A click alone must not move the window: it would lose its maximised state before the double click arrives.
    const begin = ({ screenX, screenY }: MouseEvent) => {
      if (screenX === press.screenX && screenY === press.screenY) return
      document.removeEventListener('mousemove', begin)
      requestAnimationFrame(follow)
    }
    document.addEventListener('mousemove', begin, { signal: hand.signal })
    document.addEventListener('mouseup', () => hand.abort(), { signal: hand.signal })
  }
}
