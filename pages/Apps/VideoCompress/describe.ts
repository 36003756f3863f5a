/** How a compressed video is described. */
import { translate } from '../../../app/lang'

/** A text for each thing that was chosen. */
export function describeCompression(chosen: { codec?: string; resolution?: string; compressionLevel?: number }) {
  const { codec, resolution, compressionLevel } = chosen
  return [
    codec && translate('app.codecValue', { value: codec }),
    resolution && translate('app.resolutionValue', { value: resolution }),
    compressionLevel !== undefined && translate('app.compressionLevelValue', { value: compressionLevel }),
  ].filter(text => typeof text === 'string' && text !== '') as string[]
}
