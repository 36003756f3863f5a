/** Shows the video that the user has chosen, in a copy where the page cannot play it itself. */
import { shallowRef } from 'vue'
import { Dialog } from '../lib/dialog'
import { FileUtil } from '../lib/file'
import { convertPreviewVideo } from '../task/ffmpeg/convert'
import { videoCodecName } from '../task/ffmpeg/probe'

const isPlayable = async (video: string) =>
  FileUtil.getExt(video) !== 'mov' && (await videoCodecName(video).catch(() => '')) === 'h264'

export function createPreview() {
  const preview = shallowRef<{ file: string } | 'converting' | null>(null)
  let work = new AbortController()

  function clear() {
    work.abort()
    preview.value = null
  }

  /** The latest call counts; the work of an earlier one ends. */
  async function show(video: string) {
    clear()
    const { signal } = (work = new AbortController())
    const isOwn = await isPlayable(video)
    if (signal.aborted) return
    preview.value = isOwn ? { file: video } : 'converting'
    if (isOwn) return
    try {
      const file = await convertPreviewVideo(video, { signal })
      if (!signal.aborted) preview.value = { file }
    } catch (error) {
      if (signal.aborted) return
      preview.value = null
      Dialog.tipError(error)
    }
  }

  return { preview, show, clear }
}
