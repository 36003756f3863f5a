/** Hands a value to a script of the user, and hands on what the script answers. */
import { faultText } from '../../../../contract/fault'
import { ObjectUtil } from '../../../lib/object'
import type { NodeScheduler } from '../../scheduler'
import { callUserScript, compileUserScript } from '../../script'
import { runWork } from '../../work'

export interface JsRunnerData {
  code: string
}

export const jsRunnerScheduler: NodeScheduler = {
  run: runWork<JsRunnerData>(async ({ data: { code }, inputs: { Value }, outputs, context }) => {
    if (!code) throw '代码未配置'
    if (Value === undefined) throw '输入数据为空'
    // The run keeps what the script was given, whatever the script makes of it.
    const input = ObjectUtil.clone(Value)
    outputs.Value = await context.callUserCode(() => callUserScript(code, input))
  }),

  check({ properties: { data } }) {
    if (!data?.code) throw '代码未配置'
    try {
      compileUserScript(data.code)
    } catch (error) {
      throw `代码语法错误: ${faultText(error)}`
    }
  },
}
