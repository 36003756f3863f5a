/** Chooses one of two ways, by a comparison or by a script of the user. */
import { faultText } from '../../../../contract/fault'
import { resolveVariables, asText } from '../../reference'
import type { NodeRunContext, NodeScheduler } from '../../scheduler'
import { compileCondition } from '../../script'
import type { Variables } from '../../document'

export interface IfElseData {
  type: 'simple' | 'code'
  value1: string
  operator: string
  value2: string
  /** For the operators that look into texts; the others compare as they are. */
  ignoreCase: boolean
  code: string
}

/** As the user's script language compares: the text "10" stands before "9", the number does not. */
const compare: Record<string, (left: any, right: any) => boolean> = {
  '==': (left, right) => left == right,
  '!=': (left, right) => left != right,
  '===': (left, right) => left === right,
  '!==': (left, right) => left !== right,
  '>': (left, right) => left > right,
  '<': (left, right) => left < right,
  '>=': (left, right) => left >= right,
  '<=': (left, right) => left <= right,
}

const compareTexts: Record<string, (left: string, right: string) => boolean> = {
  contains: (left, right) => left.includes(right),
  not_contains: (left, right) => !left.includes(right),
  starts_with: (left, right) => left.startsWith(right),
  ends_with: (left, right) => left.endsWith(right),
}

export const ifElseScheduler: NodeScheduler = {
  references: ['value1', 'value2', 'code'],

  async run(context, { node, variables }) {
    try {
      const holds = await decide(node.properties.data ?? {}, variables, context)
      const runData = { Next: holds ? 'output_default' : 'output_else' }
      return { status: 'success', statusMsg: '执行成功', runOutputs: {}, runData }
    } catch (error) {
      const statusMsg = typeof error === 'string' ? error : `执行错误: ${faultText(error)}`
      return { status: 'error', statusMsg, runOutputs: {}, runData: { Next: null } }
    }
  },

  check({ properties: { data = {} } }) {
    checkSettings(data)
    if (data.type !== 'code') return
    try {
      new Function('input', `return ${data.code};`)
    } catch (error) {
      throw `代码语法错误: ${faultText(error)}`
    }
  },
}

function checkSettings({ type, value1, operator, value2, code }: Partial<IfElseData>) {
  if (!type) throw '类型未配置'
  if (type === 'code') {
    if (!code) throw '代码未配置'
  } else if (type === 'simple') {
    if ([value1, operator, value2].includes(undefined)) throw '简单条件配置不完整'
    if (!Object.hasOwn(compare, operator!) && !Object.hasOwn(compareTexts, operator!))
      throw `不支持的操作符: ${operator}`
  } else throw `未知类型: ${type}`
}

async function decide(data: Partial<IfElseData>, variables: Variables, context: NodeRunContext) {
  checkSettings(data)
  if (data.type === 'code') {
    if (resolveVariables(data.code, variables) === '') throw '代码未配置'
    return context.callUserCode(compileCondition(data.code!, variables))
  }
  const [left, right] = [data.value1, data.value2].map(value => resolveVariables(value, variables))
  const operator = data.operator!
  if (Object.hasOwn(compare, operator)) return compare[operator](left, right)
  const [leftText, rightText] = [left, right].map(asText).map(text => (data.ignoreCase ? text.toLowerCase() : text))
  return compareTexts[operator](leftText, rightText)
}
