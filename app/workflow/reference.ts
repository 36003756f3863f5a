/**
 * References: a text may name what an earlier node has made as "${title.output}", or a variable as "${name}".
 * "@RAW(…)" around a text makes it the value that its JSON stands for.
 */
import type { Variables, WorkflowNode } from './document'
import { getByPath, mapTexts, setDottedOneLevel } from './value'

const reference = /\$\{([^}]*)(\}?)/g
const raw = /^@RAW\(([\s\S]*)\)$/

/** The default stands in for a value that was never given, not for a reference that leads to nothing. */
export function resolveVariables(value: any, variables: Variables, defaultValue?: any): any {
  const isGiven = value !== undefined && value !== null && value !== ''
  const filled = mapTexts(isGiven ? value : (defaultValue ?? value), text =>
    fillReferences(text, name => asText(readReference(name, variables))),
  )
  return mapTexts(filled, text => {
    const inner = raw.exec(text)?.[1]
    return inner === undefined ? text : parsed(inner)
  })
}

/** What lacks its end is no reference. */
export const fillReferences = (text: string, valueOf: (name: string) => string) =>
  text.replace(reference, (whole, name, end) => (end ? valueOf(name) : whole))

/** `name` is what stands between the braces. A title may have points of its own, as in "${Speed 1.5.Video}". */
export function readReference(name: string, variables: Variables): unknown {
  for (let end = name.length; end > 0; end = name.lastIndexOf('.', end - 1)) {
    const key = name.slice(0, end)
    if (!Object.hasOwn(variables, key)) continue
    return end === name.length ? variables[key] : getByPath(variables[key], name.slice(end + 1))
  }
}

export function asText(value: unknown) {
  if (value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** The value that a JSON text stands for; any other text is itself. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Adds what the node has made to what it and those behind it may refer to. */
export function updateRunRuntimeVariables({ type, properties }: WorkflowNode, variables: Variables) {
  const { title, runOutputs = {}, runData } = properties
  const made =
    type === 'Variable'
      ? (runData?.variables ?? {})
      : Object.fromEntries(Object.entries(runOutputs).map(([name, value]) => [`${title}.${name}`, value]))
  setDottedOneLevel(variables, made)
}

/** A copy in which references that begin with the old name, such as "title.", begin with the new one. */
export const rewriteNodeReferences = (value: any, old: string, now: string) =>
  mapTexts(value, text => text.replaceAll(`\${${old}`, () => `\${${now}`))
