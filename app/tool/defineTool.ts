/**
 * How a tool looks: its place in the lists, its form, the card of its tasks. The frame draws all of it from this data;
 * what data cannot say is a component of the tool's own. `docs/adding-a-tool.md` shows how to add one.
 */
import type { Component, InjectionKey, VNodeChild } from 'vue'
import { translate, type TextKey } from '../lang'
import type { ModelFormDefinition } from '../model/form'
import type { Runner } from '../task/defineRunner'
import type { TaskRecord } from '../task/row'
import type { TaskKind } from '../task/runtime'
import type { FunctionCallDefinition } from '../workflow/definition'

/** A text of the catalogue, or one with values in it. */
export type Label = TextKey | (() => string)
export const say = (label: Label) => (typeof label === 'function' ? label() : translate(label))

/** What the user gives to the tool: a file, unless `control` takes something else. */
export interface ToolInput {
  icon: string
  /** The tooltip of the icon. */
  label: Label
  /** Stands before the button that chooses. */
  caption?: Label
  /** Extensions in lower case, without the point. */
  accept?: readonly string[]
  control?: Component
  placeholder?: TextKey
  /** What there is until the user gives something; by default an empty text. */
  start?: unknown
  /** Asks for the file when there is none. Without it the task can do without the file. */
  missing?: TextKey
  /** How many files are needed, where the control chooses several. */
  atLeast?: number
  /** What the user reads when a file has gone since it was chosen. Without it the task tells. */
  gone?: TextKey
}

/** A value that the user sets. */
export interface ToolParam<Value = any> {
  type: 'inputNumber' | 'slider' | 'select' | 'radio' | 'switch'
  icon: string
  /** The tooltip of the icon. */
  label: TextKey
  /** Stands before the control. */
  caption?: TextKey
  placeholder?: TextKey
  /** What the value is until the user sets it. */
  start: Value
  /** These bind the control only: a workflow or a test may give other values. */
  min?: number
  max?: number
  step?: number
  /** Stands behind the number: "ms", or the key of its name. */
  unit?: string
  /** Decimals that are shown. */
  precision?: number
  options?: { value: Value; label: Label }[]
  /** Buttons that set the value, by what stands on them. */
  presets?: Record<string, Value>
  /** What holds for every value. A number must be one in any case. */
  isValid?: (value: Value) => boolean
  /** What the user reads when the value is not valid. */
  invalid?: TextKey
  /** Whether the value has a meaning beside the others. Else it is neither shown nor checked, nor given to the task. */
  when?: (values: ParamValues) => boolean
  /** The task is given it all the same. */
  isAlwaysGiven?: boolean
}

export type ParamValues = Record<string, any>

/** What every form for values offers to the frame. */
export interface ParamForm {
  /** Answers nothing when a value is not valid, after telling the user. */
  getValue(): Promise<ParamValues | undefined>
  /** Takes the values that it knows and leaves the others as they are. */
  setValue(values: ParamValues): void | Promise<void>
}

/** The files that are chosen so far, by the names of their inputs: for forms that show what will come of them. */
export const chosenFiles: InjectionKey<Record<string, string>> = Symbol('chosenFiles')

/** A row of the task's card. */
export interface CardRow<Ask, Job> {
  /** When the task has done this step there is something to see; without one there always is. */
  step?: keyof Job & string
  icon: string
  label: TextKey
  /** There is something to see while the task does the step, too. */
  isLive?: boolean
  /** `show.ts` has what most rows show. */
  show(task: { ask: Ask; job: Job; record: TaskRecord }): VNodeChild
}

/** What every tool has. */
interface AppCatalogueEntry {
  /** The task kind. */
  name: string
  /** Does the work. */
  runner: TaskKind
  /** The tool in workflows. */
  node?: FunctionCallDefinition
  titleKey: TextKey
  descriptionKey: TextKey
  icon: string
  color: string
}

/** A tool that is drawn by a page of its own. */
export interface OwnPage extends AppCatalogueEntry {
  content: () => VNodeChild
}

interface Look<Ask, Job, Input extends keyof Ask> extends Omit<AppCatalogueEntry, 'name'> {
  runner: Runner<Ask, Job>
  /** The head of the tool's page, and what the user does there, step by step. */
  page: { title: TextKey; description: TextKey; guide: TextKey[] }
  inputs: Record<Input, ToolInput>
  /** Does the work. Its form holds the inputs, and the task keeps what it gives under the function's name. */
  model?: ModelFormDefinition
  /** The task's title. By default it is the name of the first file. */
  taskTitle?: (ask: Ask) => string
  card: CardRow<NoInfer<Ask>, NoInfer<Job>>[]
  /** A button at the foot of the card, beside those of every task. */
  action?: (task: { record: TaskRecord }) => VNodeChild
  /** The files that can be saved when there is more than `url`: their fields in the task's result, with tooltips. */
  downloads?: Record<string, Label>
  /** What the test action of the form does once the task is on its way. */
  drive?: (id: number) => Promise<unknown>
  /** What the test action that answers for the user says of a task that is not there. */
  unknownTask?: (taskId: number | string) => string
  /** The step that the test action for the user's answer belongs to; by default the one at which the task waits. */
  confirms?: keyof Job & string
  /** The card tells how long the task has worked only until it has ended. */
  timeAtWorkOnly?: boolean
}

type Usual = (given: ParamValues) => ParamValues | Promise<ParamValues>

/**
 * All that is asked for beside files: as data, or in a form of the tool's own, which tells what is `usual` where an
 * outside program gives only some of it.
 */
type Params<Ask, Input extends keyof Ask> =
  | { params: { [Name in Exclude<keyof Ask, Input>]: ToolParam<Ask[Name]> }; form?: undefined }
  | { form: Component; formFirst?: boolean; usual?: Usual; params?: undefined }

export type Tool = AppCatalogueEntry &
  Look<any, any, any> & {
    params?: Record<string, ToolParam>
    form?: Component
    formFirst?: boolean
    usual?: Usual
  }

export const defineTool = <Ask, Job, Input extends keyof Ask>(
  tool: Look<Ask, Job, Input> & Params<Ask, Input>,
): Tool => ({ ...(tool as unknown as Tool), name: tool.runner.biz })
