/** Pictures of videos, taken from the file itself. */
import { ALL_FORMATS, CustomSource, Input, UrlSource } from 'mediabunny'
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import { FileUtil, mediaAddress } from '../../lib/file'
import { toMp3 } from '../../task/ffmpeg/convert'
import { playableCopy } from '../../task/ffmpeg/playableCopy'
import { videoInfo } from '../../task/ffmpeg/probe'
import type { Watch } from '../../task/ffmpeg/run'
import { editorFrameRate } from '../time'
import { createClips, type Clip } from './clips'
import { createFrameReader, type Frame } from './frameReader'
import { createThumbnails } from './thumbnails'

export interface VideoClip extends Clip {
  /** Where an audio element finds the sound, if there is any. */
  sound(): Promise<string | null>
  frameAt: ReturnType<typeof createFrameReader>['frameAt']
  thumbnailAt: ReturnType<typeof createThumbnails>
}

/**
 * Only a null from openVideo leads to the copy; an error that it throws ends the opening.
 */
const clips = createClips(async ({ address, watch }) => (await openVideo(address)) ?? (await openCopy(address, watch)))

export const VideoClipDecoder = {
  ...clips,
  /** The picture at a frame of the source. Those of the first 0.2 s are often black, and show what comes then. */
  async getFrame(id: string, frame: number, isWanted?: () => boolean): Promise<Frame | null> {
    // Finds the clip that is already open under the id. Unlike get, it rejects when there is none.
    const clip = await clips.decode({ id })
    // Frames count from 1. At 30 a second, frame 31 asks for 1 s, while frame 1 would ask for 0
    // and gets 0.2.
    return clip.frameAt(Math.max((frame - 1) / editorFrameRate, 0.2), isWanted)
  },
}

/** Nothing when the browser cannot decode it. */
async function openVideo(address: string): Promise<VideoClip | null> {
  const input = new Input({ source: sourceOf(address), formats: ALL_FORMATS })
  // A file whose tracks cannot be read counts as one without a picture, so the copy gets its
  // chance.
  const [track] = await input.getVideoTracks().catch(() => [])
  if (!track || !(await track.canDecode())) {
    input.dispose()
    return null
  }
  const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()]
  // Some films begin late. As ffmpeg does, we count from their beginning.
  const begin = Math.max(0, await input.getFirstTimestamp())
  // This is a point on the file's own clock, not a length: a film from 1.5 s to 11.5 s lasts 10 s,
  // and its time 0 is read at 1.5 s.
  const end = (await input.getDurationFromMetadata()) ?? (await input.computeDuration())
  const reader = createFrameReader(track, width * height)
  const thumbnailAt = createThumbnails(track, { width, height })
  let sound: Promise<string | null> | undefined
  return {
    // The promise itself is kept, so callers that ask during a conversion share it.
    sound: () => (sound ??= findSound(input, address)),
    meta: { width, height, duration: end - begin },
    frameAt: (time, isWanted) => reader.frameAt(begin + time, isWanted),
    thumbnailAt: time => thumbnailAt(begin + time),
    // Must work without "this", as reset in clips.ts takes the function off its clip before
    // calling it.
    destroy() {
      reader.destroy()
      input.dispose()
    },
  }
}

async function openCopy(address: string, watch?: Watch): Promise<VideoClip> {
  const path = FileUtil.urlToPath(address)
  // An address that urlToPath gives back unchanged is no local path, so no copy is made and the
  // fault follows.
  const copy = path !== address && (await openVideo(mediaAddress(await playableCopy(path, watch))))
  if (!copy) throw new Fault(translate('error.noPicture'))
  // Pictures and sound come from the copy, but length and size are those of the original file.
  return { ...copy, meta: await videoInfo(path) }
}

async function findSound(input: Input, address: string) {
  const track = await input.getPrimaryAudioTrack()
  if (!track) return null
  // Sound that the browser decodes is played straight from the video file; other sound is first
  // converted.
  return (await track.canDecode()) ? address : mediaAddress(await toMp3(FileUtil.urlToPath(address)))
}

function sourceOf(address: string) {
  if (!address.startsWith('file:')) return new UrlSource(address)
  return new CustomSource({
    getSize: async () => (await $mapi.file.stat(FileUtil.urlToPath(address))).size,
    async read(start, end) {
      // The end is exclusive here but inclusive in a Range header: 0 to 100 becomes "bytes=0-99".
      const answer = await fetch(address, { headers: { Range: `bytes=${start}-${end - 1}` } })
      return new Uint8Array(await answer.arrayBuffer())
    },
    prefetchProfile: 'fileSystem',
  })
}
