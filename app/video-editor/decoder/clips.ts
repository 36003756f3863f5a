/** Sources that were opened, by their ids. Nothing of a file is copied: its bytes are read where they lie. */
import { Fault } from '../../../contract/fault'
import type { Watch } from '../../task/ffmpeg/run'

export interface Clip {
  /** Seconds, and pixels as the picture is shown. */
  meta: { duration: number; width: number; height: number }
  destroy(): void
}

export interface ClipSource {
  id: string
  /** A media type, such as "video/mp4". */
  format?: string
  /** Where the bytes lie. It is remembered, so that `id` alone opens the source again. */
  url?: string
  /** For bytes without an address. They are kept in the browser's private files. */
  stream?: ReadableStream<Uint8Array<ArrayBuffer>>
  /** Hears of a long conversion, and can end it. */
  watch?: Watch
}

type Open<T> = (source: { address: string; format: string; watch?: Watch }) => Promise<T>

const addresses = new Map<string, string>()

export function createClips<T extends Clip>(open: Open<T>) {
  const clips = new Map<string, Promise<T>>()

  async function openAnew({ id, format, url, stream, watch }: ClipSource) {
    if (!format) throw new Fault('type is required')
    const address = url || addresses.get(id) || (await cacheSourceStream(id, stream))
    addresses.set(id, address)
    return open({ address, format, watch })
  }

  return {
    /** Opens a source once; what failed can be tried again. */
    decode(source: ClipSource): Promise<T> {
      const known = clips.get(source.id)
      if (known) return known
      const clip = openAnew(source)
      clips.set(source.id, clip)
      clip.catch(() => clips.get(source.id) === clip && clips.delete(source.id))
      return clip
    },
    /** Nothing for an id that was never opened. */
    get: (id: string) => clips.get(id),
    reset() {
      for (const clip of clips.values())
        clip.then(
          ({ destroy }) => destroy(),
          () => {},
        )
      clips.clear()
    },
  }
}

/** Answers an address of the bytes that are kept under the id. Those from before are taken as they are. */
async function cacheSourceStream(id: string, stream?: ClipSource['stream']) {
  const folder = await navigator.storage.getDirectory()
  let kept = await folder.getFileHandle(id).catch(() => null)
  if (!kept) {
    if (!stream) throw new Fault('stream is not ready')
    kept = await folder.getFileHandle(id, { create: true })
    await stream.pipeTo(await kept.createWritable())
  }
  return URL.createObjectURL(await kept.getFile())
}
