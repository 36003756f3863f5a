/**
 * Reads the frames of a video one after another, and jumps. One decoder runs on for as long as it is quicker than a new
 * one; its last frames are kept, so that going back a little is as quick as going on.
 */
import { EncodedPacketSink, VideoSampleSink, type InputVideoTrack, type VideoSample } from 'mediabunny'

/** Bytes of the frames that are kept, and how many there are at most. */
const room = 200e6
const most = 60

/** Seconds from the last picture. Over there even the key frame before the wanted one tells more than that picture. */
const far = 2

/** Frame times are rounded, and so are those that are asked for. */
const hair = 0.0005

export interface Frame {
  sample: VideoSample
  /** False for one on the way to the wanted one. Ask again to get there. */
  isExact: boolean
}

export function createFrameReader(track: InputVideoTrack, pixels: number) {
  // A graphics card lends only a few frames at a time.
  const samples = new VideoSampleSink(track, { hardwareAcceleration: 'prefer-software' })
  const packets = new EncodedPacketSink(track)
  const count = Math.max(8, Math.min(most, Math.floor(room / (pixels * 1.5))))
  let running: AsyncGenerator<VideoSample, void> | undefined
  let kept: VideoSample[] = []
  let hasEnded = false
  let shown = -Infinity
  let turn: Promise<unknown> = Promise.resolve()

  const isBehind = (time: number) => !kept.length || time < kept[0].timestamp
  const hasReached = (time: number) => {
    const last = kept.at(-1)
    return hasEnded || (!!last && time < last.timestamp + last.duration)
  }

  function close() {
    void running?.return()
    for (const sample of kept) sample.close()
    kept = []
  }

  async function decodeNext() {
    const { value } = await running!.next()
    if (!value) return void (hasEnded = true)
    kept.push(value)
    if (kept.length > count) kept.shift()!.close()
  }

  function show(sample: VideoSample | undefined, isExact: boolean): Frame | null {
    if (!sample) return null
    shown = sample.timestamp
    return { sample, isExact }
  }

  async function read(time: number, isWanted: () => boolean) {
    if (isBehind(time) || !hasReached(time)) {
      const key = (await packets.getKeyPacket(time))?.timestamp ?? 0
      if (isBehind(time) || key > kept.at(-1)!.timestamp) {
        close()
        hasEnded = false
        running = samples.samples(key)
        await decodeNext()
        if (Math.abs(time - shown) > far && !hasReached(time)) return show(kept[0], false)
      }
      while (!hasReached(time)) {
        if (!isWanted()) return kept.at(-1)!.timestamp > shown ? show(kept.at(-1), false) : null
        await decodeNext()
      }
    }
    return show(kept.findLast(({ timestamp }) => timestamp <= time) ?? kept[0], true)
  }

  return {
    /** The frame that is shown at a time in seconds. Once it is no longer wanted, something near it or nothing. */
    frameAt(time: number, isWanted = () => true): Promise<Frame | null> {
      const frame = turn.then(() => read(time + hair, isWanted))
      // Behind a damaged place a new decoder may go on.
      turn = frame.catch(close)
      return frame
    },
    destroy: () => void turn.then(close),
  }
}
