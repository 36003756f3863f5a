/** What holds for the values of a tool, whether its form or an outside program gives them. */
import { translate } from '../lang'
import type { ParamValues, ToolParam } from './defineTool'

type Params = Record<string, ToolParam>

export const askedParams = (params: Params, values: ParamValues) =>
  Object.keys(params).filter(name => params[name].when?.(values) ?? true)

function isValidParam({ start, isValid = () => true }: ToolParam, value: unknown) {
  return (typeof start !== 'number' || Number.isFinite(value)) && isValid(value)
}

/** What the user reads of the first value that is not valid. */
export function complaintOf(params: Params, values: ParamValues): string | undefined {
  const wrong = askedParams(params, values).find(name => !isValidParam(params[name], values[name]))
  if (!wrong) return
  const { invalid = 'error.fillInParam', label } = params[wrong]
  return translate(invalid, { title: translate(label) })
}
