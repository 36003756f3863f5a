/** What the preview shows: of each line the item under the play head, the line at the top last, as it lies above. */
import { computed } from 'vue'
import { isShownAt } from '../lines'
import { useVideoEditorPlayerState } from '../playerState'
import { isVisible, type VisibleItem } from '../project'
import { useVideoEditorTrackStore } from '../trackStore'

export function useShownItems() {
  const player = useVideoEditorPlayerState()
  const tracks = useVideoEditorTrackStore()
  return computed<VisibleItem[]>(() =>
    tracks.trackList
      .flatMap(({ list }) => list.find(item => isVisible(item) && isShownAt(item, player.frameIndex)) ?? [])
      .filter(isVisible)
      .reverse(),
  )
}
