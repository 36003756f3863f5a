/** What task cards and nodes tell of the key, beside its colour. */
import { translate } from '../../../app/lang'
import type { Keying } from './runner'

export const describeKey = ({ similarity = 0.3, blend = 0.1 }: Partial<Keying>) => [
  `${translate('app.vbrSimilarity')} ${similarity}`,
  `${translate('app.vbrBlend')} ${blend}`,
]

/** The size of the output, or of the video that it follows, once that is known. */
export const describeSize = (
  { outputWidth, outputHeight }: Partial<Keying>,
  video?: { width?: number; height?: number },
) => {
  if (outputWidth && outputHeight) return `${outputWidth}x${outputHeight}`
  return video?.width ? `${video.width}x${video.height}` : translate('app.vbrOutputSizeAuto')
}
