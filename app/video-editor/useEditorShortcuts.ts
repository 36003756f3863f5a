/** Backspace deletes what is selected, unless a text is being typed. */
import { onBeforeUnmount, onMounted } from 'vue'
import { useVideoEditorTrackStore } from './trackStore'

/**
 * `isContentEditable` also holds for an element inside an editable one, so the focused element
 * alone tells enough.
 */
const isTyping = (element: Element | null) =>
  !!element && (element.matches('input, textarea') || (element as HTMLElement).isContentEditable)

export function useEditorShortcuts() {
  const tracks = useVideoEditorTrackStore()
  // One function for both calls below: `removeEventListener` finds a listener by identity, and a
  // second arrow would leave the first in place.
  const press = ({ key }: KeyboardEvent) => {
    if (key === 'Backspace' && !isTyping(document.activeElement)) tracks.removeSelected()
  }
  onMounted(() => window.addEventListener('keydown', press))
  onBeforeUnmount(() => window.removeEventListener('keydown', press))
}
