/** Shows a video to look at, in an element whose owner plays it or only wants its picture. */
import { onScopeDispose, watch } from 'vue'
import { mediaAddress } from '../../lib/file'
import { convertPreviewVideo } from '../../task/ffmpeg/convert'

/** Follows the path. Of what cannot be read, the element shows nothing. */
export function showVideo(video: HTMLVideoElement, path: () => string | undefined) {
  watch(
    path,
    (path, _, onCleanup) => {
      video.src = mediaAddress(path)
      if (!path) return
      const hand = new AbortController()
      onCleanup(() => {
        hand.abort()
        video.onerror = video.onloadedmetadata = null
      })
      /** The browser does not know every codec. Then the beginning is enough. */
      const showCopy = async () => {
        video.onerror = video.onloadedmetadata = null
        const copy = await convertPreviewVideo(path, { signal: hand.signal }).catch(() => '')
        if (!hand.signal.aborted) video.src = mediaAddress(copy)
      }
      video.onerror = showCopy
      video.onloadedmetadata = () => video.videoWidth || showCopy()
    },
    { immediate: true },
  )
  onScopeDispose(() => (video.src = ''))
}
