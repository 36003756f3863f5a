/** How the picture before or after a video moves. */
import { translate } from '../../../app/lang'

export function describeAnimation({ animation, zoomPercent }: { animation?: string; zoomPercent?: number }) {
  if (animation === 'zoom') return [`${translate('common.zoomIn2')}: ${zoomPercent}%`]
  return animation === 'none' ? [translate('common.noAnimation')] : []
}
