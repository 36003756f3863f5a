/** Pictures of videos, taken from the file itself. */
import { ALL_FORMATS, CustomSource, Input, UrlSource } from 'mediabunny'
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import { FileUtil, mediaAddress } from '../../lib/file'
import { videoInfo } from '../../task/ffmpeg/probe'
import type { Watch } from '../../task/ffmpeg/run'
import { editorFrameRate } from '../time'
import { createClips, type Clip } from './clips'
import { createFrameReader, type Frame } from './frameReader'
import { playableCopy } from './playableCopy'

export interface VideoClip extends Clip {
  /** Of the file, or of the copy that is shown in its place. */
  address: string
  hasSound: boolean
  frameAt: ReturnType<typeof createFrameReader>['frameAt']
}

const clips = createClips(async ({ address, watch }) => (await openVideo(address)) ?? (await openCopy(address, watch)))

export const VideoClipDecoder = {
  ...clips,
  /** The picture at a frame of the source. Those of the first 0.2 s are often black, and show what comes then. */
  async getFrame(id: string, frame: number, isWanted?: () => boolean): Promise<Frame | null> {
    const clip = await (clips.get(id) ?? clips.decode({ id }))
    return clip.frameAt(Math.max((frame - 1) / editorFrameRate, 0.2), isWanted)
  },
}

/** Nothing when the browser cannot decode it. */
async function openVideo(address: string): Promise<VideoClip | null> {
  const input = new Input({ source: sourceOf(address), formats: ALL_FORMATS })
  const track = await input.getPrimaryVideoTrack().catch(() => null)
  if (!track || !(await track.canDecode())) {
    input.dispose()
    return null
  }
  const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()]
  const reader = createFrameReader(track, width * height)
  return {
    address,
    hasSound: !!(await input.getPrimaryAudioTrack()),
    meta: { width, height, duration: (await input.getDurationFromMetadata()) ?? (await input.computeDuration()) },
    frameAt: reader.frameAt,
    destroy() {
      reader.destroy()
      input.dispose()
    },
  }
}

async function openCopy(address: string, watch?: Watch): Promise<VideoClip> {
  const path = FileUtil.urlToPath(address)
  const copy = path !== address && (await openVideo(mediaAddress(await playableCopy(path, watch))))
  if (!copy) throw new Fault(translate('error.noPicture'))
  return { ...copy, meta: await videoInfo(path) }
}

function sourceOf(address: string) {
  if (!address.startsWith('file:')) return new UrlSource(address)
  return new CustomSource({
    getSize: async () => (await $mapi.file.stat(FileUtil.urlToPath(address))).size,
    async read(start, end) {
      const answer = await fetch(address, { headers: { Range: `bytes=${start}-${end - 1}` } })
      return new Uint8Array(await answer.arrayBuffer())
    },
    prefetchProfile: 'fileSystem',
  })
}
