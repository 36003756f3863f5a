/** The kinds of field, as users read them. */
import type { TextKey } from '../lang'
import type { NodeFieldType } from './document'

export const fieldTypeLabels: Record<NodeFieldType, TextKey | 'JSON'> = {
  text: '文本',
  textarea: '多行文本',
  file: '文件',
  files: '多文件',
  select: '下拉选项',
  json: 'JSON',
}
