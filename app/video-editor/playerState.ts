/** The preview: its size, its play head, and whether it plays. */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { fittedCanvas } from '../lib/rectangle'
import type { VideoEditorProject } from './project'

const initialSetting = (): VideoEditorProject['setting'] => ({ width: 1920, height: 1080, fps: 25 })

export const useVideoEditorPlayerState = defineStore('videoEditorPlayerState', () => {
  const setting = ref(initialSetting())
  const canvas = computed(() => fittedCanvas(setting.value))
  const isPause = ref(true)
  const frameIndex = ref(0)

  return {
    setting,
    /** Pixels of the picture that is composed. */
    canvas,
    isPause,
    /** The play head. */
    frameIndex,
    reset() {
      setting.value = initialSetting()
      isPause.value = true
      frameIndex.value = 0
    },
  }
})
