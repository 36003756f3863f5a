/** Small pictures of a video for the timeline: its key frames, each decoded once. */
import { EncodedPacketSink, VideoSampleSink, type InputVideoTrack } from 'mediabunny'
import type { Size } from '../../lib/rectangle'
import { createFramePainter } from './framePainter'

/** Pixels, for sharp screens too. */
const height = 60

export function createThumbnails(track: InputVideoTrack, size: Size) {
  const packets = new EncodedPacketSink(track)
  const samples = new VideoSampleSink(track, { hardwareAcceleration: 'prefer-software' })
  const pictures = new Map<number, Promise<OffscreenCanvas>>()
  const paint = createFramePainter()
  const width = Math.round((height * size.width) / size.height)

  async function decode(time: number) {
    const canvas = new OffscreenCanvas(width, height)
    const sample = await samples.getSample(time)
    if (sample) await paint(canvas.getContext('2d')!, sample, { x: 0, y: 0, width, height })
    sample?.close()
    return canvas
  }

  /** The key frame that comes before a time in seconds. Where the sound begins earlier there is none before the first. */
  return async (time: number) => {
    const key = ((await packets.getKeyPacket(time)) ?? (await packets.getFirstPacket()))?.timestamp ?? 0
    if (!pictures.has(key)) pictures.set(key, decode(key))
    return pictures.get(key)!
  }
}
