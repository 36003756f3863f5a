/** The usual sizes of streams. */
import { translate, type TextKey } from '../lang'

/**
 * Shown in this order, with labels that are not translated.
 */
const named: Record<string, string> = {
  '1920x1080': '1920x1080 (Full HD)',
  '1280x720': '1280x720 (HD)',
  '854x480': '854x480 (SD)',
  '640x360': '640x360',
}
/**
 * The literal types let the compiler check that each size has its text, such as
 * `live.resolution1080x1920`.
 */
const upright = ['1080x1920', '720x1280', '480x854', '360x640'] as const

/**
 * A function, so that labels are translated at each call, not once at import.
 */
export const liveResolutionPresets = () => [
  ...Object.entries(named).map(([value, label]) => ({ value, label })),
  ...upright.map(value => ({ value, label: translate(`live.resolution${value}` satisfies TextKey) })),
]
