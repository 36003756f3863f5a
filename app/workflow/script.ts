/** Scripts that the user writes into a workflow. They run in the page, with all that it may do. */
import { parsed, readReference, asText, fillReferences } from './reference'
import type { Variables } from './document'

const isFunction = (code: string) => /^(async\s+)?function\b/.test(code.trim())

/** A text that begins with "function" is called with the input, any other is the body of a function of `input`. */
export function compileUserScript(code: string, names: string[] = []): (...args: unknown[]) => any {
  return new Function('input', ...names, isFunction(code) ? `return (${code}\n)(input)` : code) as () => any
}

/** Fails with an answer that JSON cannot hold: it would be gone from the run's record. */
export async function callUserScript(code: string, input: unknown) {
  const answer = await compileUserScript(code)(input)
  const refuse = (type: string) => {
    throw new Error(`返回的 ${type} 无法保存为 JSON`)
  }
  const text = JSON.stringify(answer, (_, value) => (isEmptied(value) ? refuse(value.constructor.name) : value))
  if (text === undefined && answer !== undefined) refuse(typeof answer)
  return answer
}

/** What a Map, a Response and their like hold does not show in JSON. */
const isEmptied = (value: any) =>
  typeof value === 'object' && !!value?.constructor && !isPlain(value) && !Object.keys(value).length
const isPlain = (value: object) => Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype

/**
 * A condition is an expression, a function, or the body of one. What its references lead to comes from models, files and
 * callers and never becomes code: outside of texts it is a value, within them it is text.
 */
export function compileCondition(code: string, variables: Variables): () => any {
  const { script, values } = bindReferences(code, variables)
  const names = Object.keys(values)
  const args = [{}, ...Object.values(values)]
  const run = compileExpression(script, names) ?? compileUserScript(script, names)
  return () => {
    const answer = run(...args)
    return typeof answer === 'function' ? answer({}) : answer
  }
}

function compileExpression(script: string, names: string[]) {
  try {
    const expression = script.trim().replace(/;$/, '')
    return new Function('input', ...names, `return (${expression}\n)`) as (...args: unknown[]) => any
  } catch {
    return null
  }
}

/** The parts of a script in which a reference means something else than in its code. A slash behind one divides it. */
const parts =
  /(?<comment>\/\/.*|\/\*[\s\S]*?\*\/)|(?<text>'(?:\\[\s\S]|[^'\\\n])*'|"(?:\\[\s\S]|[^"\\\n])*"|`(?:\\[\s\S]|[^`\\])*`)|(?<pattern>(?<=(?:^|[=(,;:!&|?{}[>]|\breturn)\s*)(?<!\$\{[^}]*\}\s*)\/(?:\\.|\[(?:\\.|[^\]\\\n])*\]|[^/\\\n[])+\/)|(?<code>\$\{(?<name>[^}]*)\})/g

function bindReferences(code: string, variables: Variables) {
  const values: Record<string, unknown> = {}
  const fill = (text: string, change: (value: string) => string) =>
    fillReferences(text, name => change(asText(readReference(name, variables))))
  let prefix = 'reference'
  while (code.includes(prefix)) prefix += '_'

  const script = code.replace(parts, (whole, ...more) => {
    const { comment, text, pattern, name } = more.at(-1)
    if (comment) return fill(whole, () => '')
    if (text) return fill(whole, escapeText)
    if (pattern) return fill(whole, escapePattern)
    const parameter = `${prefix}${Object.keys(values).length}`
    values[parameter] = parsed(asText(readReference(name, variables)))
    return parameter
  })
  return { script, values }
}

/** Means the same text between quotes of every kind, and nothing anywhere else. */
const escapeText = (text: string) => text.replace(/[^\p{L}\p{N} ]/gu, found => found.split('').map(escapeUnit).join(''))
const escapeUnit = (unit: string) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`

/** A referenced pattern stays one, and cannot reach beyond the slash that ends it. */
function escapePattern(text: string) {
  try {
    return text && new RegExp(text).source
  } catch {
    return escapeText(text)
  }
}
