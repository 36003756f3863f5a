/** The comparisons that are offered. Stored workflows may hold two more. */
import type { TextKey } from '../../../lang'

export const operatorLabels: Record<string, TextKey> = {
  '==': '等于',
  '!=': '不等于',
  '>': '大于',
  '<': '小于',
  '>=': '大于等于',
  '<=': '小于等于',
  contains: '包含',
  not_contains: '不包含',
  starts_with: '开头',
  ends_with: '结尾',
}
