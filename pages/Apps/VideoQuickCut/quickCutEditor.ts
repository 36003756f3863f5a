/** Choosing rows as files are chosen in a folder, and what a quick cut makes of them. */
import { createSegmentEditor } from '../../../app/speech/segmentEditor'
import type { QuickCutRecord } from './runner'

export type QuickCutEditor = ReturnType<typeof createQuickCutEditor>

export function createQuickCutEditor() {
  const editor = createSegmentEditor<QuickCutRecord>()
  /** From here to a click with the Shift key all are chosen. */
  let anchor: QuickCutRecord | undefined

  function clearSelection() {
    editor.selected.clear()
    anchor = undefined
  }

  return Object.assign(editor, {
    select(
      segment: QuickCutRecord,
      { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>,
    ) {
      const { segments, selected } = editor
      // Another list may have been opened since.
      if (shiftKey && anchor && segments.includes(anchor)) {
        const [from, to] = [segments.indexOf(anchor), segments.indexOf(segment)].sort((one, other) => one - other)
        editor.selected = new Set(segments.slice(from, to + 1))
        return
      }
      if (ctrlKey || metaKey) editor.toggle(segment)
      else {
        selected.clear()
        selected.add(segment)
      }
      anchor = segment
    },

    /** The joined one stays when any of them does. */
    merge() {
      const isMerged = editor.mergeSelected(run => {
        const texts = run.map(({ text }) => text)
        return { text: texts.some(Boolean) ? texts.join('；') : '', include: run.some(({ include }) => include) }
      })
      if (isMerged) clearSelection()
      return isMerged
    },

    cut() {
      const isCut = editor.split({ include: true })
      if (isCut) clearSelection()
      return isCut
    },
  })
}
