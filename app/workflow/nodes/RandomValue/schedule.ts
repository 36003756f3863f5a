/** Hands on one of several texts, as chance has it. */
import type { NodeScheduler } from '../../scheduler'
import { runWork } from '../../work'

export interface RandomValueData {
  values: string[]
}

function valuesOf({ values }: Partial<RandomValueData>) {
  if (!Array.isArray(values) || !values.length) throw '字符串列表未配置或为空'
  return values
}

export const randomValueScheduler: NodeScheduler = {
  run: runWork<RandomValueData>(
    ({ data, outputs }) => {
      const values = valuesOf(data)
      outputs.Value = values[Math.floor(Math.random() * values.length)]
    },
    { done: '选择成功' },
  ),
  check: ({ properties }) => void valuesOf(properties.data ?? {}),
}
