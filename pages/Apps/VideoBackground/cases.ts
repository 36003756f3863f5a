/*
 * Lists inputs for the tool with the film or the error that each must give.
 */
import type { ToolCases } from '../../../test/cases'

export const needsWindow = true

const image = 'blue.png'

/**
 * Odd output sizes come out even, 321x481 as 322x482, and a video may lie partly outside the
 * output.
 */
export const cases: ToolCases = [
  [{ video: 'plain.mp4', image }, 'h264 1920x1080 + aac, 2 s'],
  [{ video: 'upright.mp4', image, outputWidth: 321, outputHeight: 481 }, 'h264 322x482 + aac, 2 s'],
  [{ video: 'plain.mp4', image, videoX: -100, videoY: 900 }, 'h264 1920x1080 + aac, 2 s'],
  [{ video: 'plain.mp4', image, outputWidth: 19200 }, 'error.frameTooLarge'],
  [{ video: 'plain.mp4', image: 'broken.mp4' }, 'error.backgroundImageLoadFailed'],
  [{ video: 'plain.mp4', image: 'deleted.mp4' }, 'error.fileNotFound'],
]
