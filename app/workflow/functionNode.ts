/** A tool or a model function as a node of a workflow: data from which its fields, settings and run are made. */
import { translate, type TextKey } from '../lang'
import type { Runner } from '../task/defineRunner'
import type { FunctionCallDefinition } from './definition'
import type { NodeField, NodeFieldType } from './document'
import { runNodeAsTask } from './runNodeAsTask'

interface Port {
  /** By default a file. */
  type?: NodeFieldType
  /** Extensions in lower case, without the point. By default any. */
  accept?: string[]
  placeholder?: TextKey
}

type Name<Ask> = keyof Ask & string

interface FunctionNode<Ask> {
  runner: Runner<Ask>
  title: TextKey
  description: TextKey
  icon: string
  /** What the task is asked for, by the name of the field that it comes from. */
  inputs: Record<string, Port & { ask: Name<Ask>; read?: (value: any) => unknown }>
  /** What the user sets, with what holds while that is empty; 0 counts as empty. */
  settings?: Partial<NoInfer<Ask>>
  /** The same, but 0, false and the empty text hold. */
  settingsWithZero?: Partial<NoInfer<Ask>>
  /** The settings with which the dialog begins: they also hold for a node whose dialog nobody has opened. */
  untouched?: Partial<NoInfer<Ask>>
  /** What the task cannot do without: the text that asks for it, in the order in which it is looked for. */
  required: { [Asked in Name<NoInfer<Ask>>]?: TextKey }
  /** One text that names all that is missing; the texts of `required` are then names. */
  missing?: TextKey
  /** The files that come out, by their field. `from` is their name among the runner's outputs. */
  outputs: Record<string, Port & { from: string }>
  /** What a node shows of its settings, a tag each. Without it there is nothing to set. */
  describe?(data: Partial<NoInfer<Ask>>): string[]
  /** Stands above the form for the settings, which is that of the tool. */
  settingsTitle?: TextKey
  /** The form needs room, as for a preview. */
  wide?: boolean
}

const fields = (ports: Record<string, Port>): NodeField[] =>
  Object.entries(ports).map(([name, { type = 'file', accept = [], placeholder }]) => ({
    type,
    name,
    fileExtensions: accept,
    ...(placeholder && { placeholder: translate(placeholder) }),
  }))

export function defineFunctionNode<Ask extends object>(node: FunctionNode<Ask>): FunctionCallDefinition {
  const { runner, title, description, icon, inputs, settings = {}, settingsWithZero = {}, required, outputs } = node
  const { settingsTitle = 'common.setting2', wide = false, untouched = {} } = node

  function complete(given: Record<string, any>) {
    const ask: Record<string, any> = {}
    for (const { ask: asked, read = same } of Object.values(inputs)) ask[asked] = read(given[asked] ?? '')
    for (const [name, otherwise] of Object.entries(settings)) ask[name] = given[name] || otherwise
    for (const [name, otherwise] of Object.entries(settingsWithZero)) ask[name] = given[name] ?? otherwise
    return ask
  }

  function requireAll(ask: Record<string, any>) {
    const missing = Object.entries<TextKey>(required as Record<string, TextKey>).filter(([name]) => isEmpty(ask[name]))
    const texts = missing.map(([, text]) => translate(text))
    if (!texts.length) return
    throw node.missing ? translate(node.missing, { items: texts.join(', '), params: texts.join(', ') }) : texts[0]
  }

  return {
    name: runner.biz,
    title,
    description,
    icon,
    settingsTitle,
    wide,
    asks: Object.fromEntries(Object.entries(inputs).map(([name, { ask }]) => [name, ask])),
    describe: node.describe as FunctionCallDefinition['describe'],
    untouched,
    get inputFields() {
      return fields(inputs)
    },
    get outputFields() {
      return fields(outputs)
    },
    complete,
    run(context, params) {
      const { id, properties } = params.node
      const files = Object.entries(inputs).map(([name, { ask }]) => [ask, params.runInputs[name]])
      const ask = complete({ ...(properties.data ?? untouched), ...Object.fromEntries(files) })
      requireAll(ask)
      const submit = { title: `${properties.title}-${id}`, ...ask } as Parameters<typeof runner.Run>[0]
      return runNodeAsTask(context, params, runner, submit, data =>
        Object.fromEntries(Object.entries(outputs).map(([name, { from }]) => [name, data[from]])),
      )
    },
  }
}

const same = (value: unknown) => value
const isEmpty = (value: unknown) => !value || (Array.isArray(value) && !value.length)
