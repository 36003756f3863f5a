/**
 * The rest of a double click is not for what has taken the place of the pressed button meanwhile: "Retry" that of "Cancel",
 * or the next card that of a deleted one. A button with `data-once` hears only the first of quick clicks, one with
 * `data-each` every one: there the user goes on with the next row.
 */
let pressed: Element | null = null
let last: PointerEvent | undefined
let isQuick = false

const buttonOf = (event: MouseEvent) => (event.target as Element).closest('button')

/** The browser's own count begins anew after three clicks. A disabled button hears this, but no click. */
export function notePress(event: PointerEvent) {
  if (event.button) return // not the main one, which alone clicks
  const isNear = !!last && Math.hypot(event.x - last.x, event.y - last.y) < 5
  isQuick = isNear && event.timeStamp - last!.timeStamp < 500
  last = event
  if (!isQuick) pressed = buttonOf(event)
}

export function endDoubleClick(event: MouseEvent) {
  const button = buttonOf(event)
  const isMeant = button?.matches('[data-each]') || (button === pressed && !button?.matches('[data-once]'))
  // Keys have no count.
  if (!isQuick || !event.detail || isMeant) return
  event.preventDefault()
  event.stopPropagation()
}
