/** How one video becomes the next. */
import { translate, translateText, type TextKey } from '../../../app/lang'

/** All but "none" are names that ffmpeg knows. */
export const effects: Record<string, TextKey> = {
  none: 'app.transitionNone',
  fade: 'app.transitionFade',
  wipeleft: 'app.transitionWipeLeft',
  wiperight: 'app.transitionWipeRight',
  slideleft: 'app.transitionSlideLeft',
  slideright: 'app.transitionSlideRight',
  dissolve: 'app.transitionDissolve',
}

export const hasTransition = (effect?: string) => !!effect && effect !== 'none'

export function describeTransition(ask: { transitionEffect?: string; transitionDuration?: number }) {
  const { transitionEffect: effect = '', transitionDuration: duration } = ask
  const valueOf = (text?: string | number) => text || translate('common.notConfigured')
  return [
    `${translate('app.transitionEffect')} ${valueOf(translateText(effects[effect] ?? effect))}`,
    ...(hasTransition(effect)
      ? [`${translate('app.transitionDuration')} ${valueOf(duration && `${duration}ms`)}`]
      : []),
  ]
}
