/** The look of the marks in a few words each, for the card and the node. */
import { translate } from '../../../app/lang'
import type { MarkLook } from '../../../app/task/frame/mark'

const styles = { solid: 'app.borderSolid', dashed: 'app.borderDashed' } as const

export function describeMarkLook({ borderColor, borderWidth, borderOpacity, ...look }: Partial<MarkLook>) {
  const { borderRadius, borderStyle } = look
  const opacity = borderOpacity === undefined ? undefined : `${Math.round(borderOpacity * 100)}%`
  const style = borderStyle && styles[borderStyle]
  const missing = translate('common.notConfigured')
  return [
    `${translate('app.borderColor')} ${borderColor || missing}`,
    `${translate('app.borderWidth')} ${borderWidth ?? missing}`,
    `${translate('app.borderOpacity')} ${opacity ?? missing}`,
    `${translate('app.borderRadius')} ${borderRadius ?? missing}`,
    `${translate('app.borderStyle')} ${style ? translate(style) : missing}`,
  ]
}
