/** The parts of which ffmpeg's arguments are made. */

/** H.264 that loses nothing and is quick to make: what steps hand on to each other, and to the user to cut further. */
export const lossless = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '0', '-c:a', 'aac']

/** H.264 and H.265 refuse odd sizes. */
export const evenSize = (size: number) => Math.max(2, Math.round(size / 2) * 2)

/** For a picture that is encoded in its own size. */
export function evenPicture({ width = 0, height = 0 }: { width?: number; height?: number }) {
  const [evenWidth, evenHeight] = [width, height].map(evenSize)
  return evenWidth === width && evenHeight === height ? [] : [`scale=${evenWidth}:${evenHeight}`]
}

/** Plays sound faster without changing its pitch. The filter itself does no more than double or halve. */
export function tempoChain(speed: number): string {
  if (speed > 2) return `atempo=2.0,${tempoChain(speed / 2)}`
  if (speed < 0.5) return `atempo=0.5,${tempoChain(speed * 2)}`
  return `atempo=${speed}`
}

export const pictureTempo = (speed: number) => `setpts=PTS/${speed}`

export const videoFilter = (...filters: string[]) => (filters.length ? ['-vf', filters.join(',')] : [])
