/** The kinds of field, as users see them. */
import {
  mdiChevronDownBoxOutline,
  mdiCodeBraces,
  mdiFileImageOutline,
  mdiFileMusicOutline,
  mdiFileOutline,
  mdiFileVideoOutline,
  mdiFormatText,
  mdiHelpCircleOutline,
  mdiText,
} from '@mdi/js'
import { translate, type TextKey } from '../lang'
import type { NodeField, NodeFieldType } from './document'

/**
 * The labels are text keys that still have to be translated, except 'JSON', which is shown as it
 * stands.
 */
export const fieldTypeLabels: Record<NodeFieldType, TextKey | 'JSON'> = {
  text: '文本',
  textarea: '多行文本',
  file: '文件',
  files: '多文件',
  select: '下拉选项',
  json: 'JSON',
}

const icons: Record<NodeFieldType, string> = {
  text: mdiFormatText,
  textarea: mdiText,
  file: mdiFileOutline,
  files: mdiFileOutline,
  select: mdiChevronDownBoxOutline,
  json: mdiCodeBraces,
}

const media = [
  { icon: mdiFileVideoOutline, extensions: ['mp4'] },
  { icon: mdiFileMusicOutline, extensions: ['mp3'] },
  { icon: mdiFileImageOutline, extensions: ['jpg', 'png', 'gif'] },
]

export function fieldIcon({ type, fileExtensions = [] }: Pick<NodeField, 'type' | 'fileExtensions'>) {
  // The first group that shares an extension decides: a field for png and mp4 gets the film icon,
  // as mp4 stands first. Extensions are compared exactly, and a `files` field keeps its plain
  // icon.
  const kind = type === 'file' && media.find(({ extensions }) => extensions.some(one => fileExtensions.includes(one)))
  // The last fallback is for a type that only data at run time can bring, since `icons` covers all
  // declared ones.
  return kind ? kind.icon : (icons[type] ?? mdiHelpCircleOutline)
}

/** A value in one line. The field's default holds where there is none. */
export function valueText({ type, defaultValue }: Pick<NodeField, 'type' | 'defaultValue'>, value: unknown): string {
  // 0 and false are values too and must not give way to the default.
  const isGiven = value !== undefined && value !== null && value !== ''
  const shown = isGiven ? value : (defaultValue ?? '')
  // An empty list joins to an empty text and so shows as 空.
  if (type === 'files' && Array.isArray(shown)) return shown.join(', ') || translate('空')
  return (typeof shown === 'object' ? JSON.stringify(shown) : String(shown)) || translate('空')
}
