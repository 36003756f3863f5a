/** How a kind of node looks in the editor. `index.ts` in the kind's folder holds it, beside `schedule.ts`. */
import type { Component } from 'vue'
import type { TextKey } from '../lang'
import type { NodeField } from './document'
import type { NodeRunContext, NodeRunParams, NodeRunResult } from './scheduler'

export interface WorkflowNodeDefinition {
  type: string
  /** The title of a new node. */
  title: TextKey | ''
  description: TextKey
  /** The path of an icon. */
  icon: string
  color: string
  /** Copied into a new node. */
  inputFields: NodeField[]
  outputFields: NodeField[]
  /** What the node shows below its title, when that is more than its input fields. Its prop is `node`. */
  component?: Component
  /**
   * Sets the node up. Its prop is `node`, the live node, which it never changes itself: it emits `updateProperties` with
   * the properties to replace, such as `{ data: { …node.properties.data, code } }`.
   */
  configComponent?: Component
}

/** A tool or a model function as a node of the type FunctionCall. `defineFunctionNode` makes it from data. */
export interface FunctionCallDefinition {
  /** The task kind, and what a node keeps as its `functionCallName`. */
  name: string
  title: TextKey
  description: TextKey
  icon: string
  inputFields: NodeField[]
  outputFields: NodeField[]
  /** What the task is asked for, by the input field that it comes from. */
  asks: Record<string, string>
  /** What a task is asked for, with the usual value of every setting that was not given. */
  complete(ask: Record<string, any>): Record<string, any>
  /** What a node shows of its settings, a tag each. Without it nothing can be set. */
  describe?(data: Record<string, any>): string[]
  /** The settings of a node that has none yet. */
  untouched: Record<string, any>
  /** Stands above the form for the settings. */
  settingsTitle: TextKey
  /** The form needs room, as for a preview. */
  wide: boolean
  run(context: NodeRunContext, params: NodeRunParams): Promise<NodeRunResult>
}
