/** What the editor is used for, and how its panels share the room. */
import { defineStore } from 'pinia'
import { reactive, toRefs, watch } from 'vue'

/** "rectsSelector" and "timeRangesSelector" mark parts of a video that is already there. */
export type EditorMode = 'editor' | 'rectsSelector' | 'timeRangesSelector'

export interface EditorOption {
  /** Seconds that a new rectangle lasts, 5 by default. */
  defaultRectSelectorDuration?: number
}

export const useVideoEditorPageState = defineStore('videoEditorPageState', () => {
  const state = reactive({
    mode: 'editor' as EditorMode,
    option: {} as EditorOption,
    /** Pixels of the editor without its panel of resources. */
    mainWidth: 0,
    mainHeight: 0,
    settingWidth: 300,
    trackHeight: 200,
  })

  watch(
    () => [state.mainWidth, state.mainHeight],
    ([width, height]) => {
      state.settingWidth = Math.max(300, Math.floor(width / 5))
      state.trackHeight = Math.max(200, Math.floor(height / 5))
    },
  )

  return toRefs(state)
})
