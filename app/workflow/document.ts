/** A workflow as it is stored, drawn and run: plain data, the same in `workflow`, in `workflow_log` and in the editor. */
import { recordsOf } from '../../contract/data'
import { translate } from '../lang'

export type WorkflowRunStatus = 'idle' | 'running' | 'success' | 'error' | 'pause'

/** "success_ignore": not run, because the branch that leads to the node was not taken. */
export type NodeRunStatus = WorkflowRunStatus | 'success_ignore'

/** An IfElse node has the output "output_else" too. An id with "input_" in it is an input. */
interface NodeAnchor {
  id: 'input_default' | 'output_default' | 'output_else' | (string & {})
  type: 'any'
}

export type NodeFieldType = 'text' | 'textarea' | 'file' | 'files' | 'select' | 'json'

export interface NodeField {
  type: NodeFieldType
  /** The key of its value in `runInputs` or `runOutputs`, and the second part of a reference to an output. */
  name: string
  /** May hold references. A list of paths for "files", an object for "json". */
  value?: any
  /** Holds while `value` is absent or the empty text. */
  defaultValue?: any
  placeholder?: string
  /** Lower case, without the point. */
  fileExtensions?: string[]
  selectOptions?: string[]
  [more: string]: unknown
}

export interface NodeProperties {
  width: number
  height: number
  /** Unique in the document: references begin with it. */
  title: string
  icon?: any
  inputs?: NodeAnchor[]
  outputs?: NodeAnchor[]
  /** What the node needs. For the Start node, what the user is asked for. */
  inputFields?: NodeField[]
  outputFields?: NodeField[]
  /** The settings, as the node's kind wants them. Absent until something was set. */
  data?: Record<string, any>
  /** Which function a FunctionCall node calls. Other nodes repeat their type. */
  functionCallName?: string

  status?: NodeRunStatus
  statusMsg?: string
  runInputs?: Record<string, any>
  runOutputs?: Record<string, any>
  /** `taskId`: the task that a node waits for. `Next`: the output that an IfElse node chose. */
  runData?: Record<string, any>
  /** What the node may refer to. It is filled only while the node is at work; run records leave it out. */
  runRuntime?: { variables: Variables }
}

/** What a node may refer to: titles and variable names, each with its value. */
export type Variables = Record<string, any>

export interface WorkflowNode {
  /** The Start node's is "start". */
  id: string
  type: string
  /** The top left corner. */
  x: number
  y: number
  properties: NodeProperties
}

export interface WorkflowEdge {
  id: string
  type: 'default-edge'
  sourceNodeId: string
  targetNodeId: string
  sourceAnchorId: string
  targetAnchorId: string
}

/** How a run is asked for. */
export interface WorkflowRunParams {
  /** Nodes that have succeeded before are not run again. */
  isContinue?: boolean
  /** The run stops behind this node. */
  stopNodeId?: string
}

export interface WorkflowDocument {
  status: WorkflowRunStatus
  /** How a run was asked for: it goes on in the same way after a restart or a pause. */
  params?: WorkflowRunParams
  /** In the order in which the nodes are looked through. */
  nodes: WorkflowNode[]
  edges: WorkflowEdge[]
  viewPositionX?: number
  viewPositionY?: number
  /** 1 is 100 %. */
  viewScale?: number
}

/** Of a new node. Once it is shown, its height follows what is in it. */
export const nodeSize = { width: 240, height: 200 }

/** What a new workflow begins with. */
export const newDocument = (): WorkflowDocument => ({
  status: 'idle',
  nodes: [
    {
      id: 'start',
      type: 'Start',
      x: 100,
      y: 100,
      properties: {
        width: 240,
        height: 40,
        title: translate('开始'),
        icon: '',
        outputs: [{ id: 'output_default', type: 'any' }],
        inputFields: [],
        outputFields: [],
        status: 'idle',
      },
    },
  ],
  edges: [],
  viewPositionX: 0,
  viewPositionY: 0,
  viewScale: 1,
})

const port = (id: NodeAnchor['id']): NodeAnchor => ({ id, type: 'any' })

/** What leads into a node and out of it. */
export const portsOf = (type: string) => ({
  inputs: type === 'Start' ? [] : [port('input_default')],
  outputs: [port('output_default'), ...(type === 'IfElse' ? [port('output_else')] : [])],
})

/** What comes from a row or a caller may lack all that is the same in most workflows. */
export function completeDocument(document: WorkflowDocument) {
  document.nodes = recordsOf(document.nodes) as WorkflowNode[]
  document.edges = recordsOf(document.edges) as WorkflowEdge[]
  for (const node of document.nodes) {
    const properties = (node.properties ??= {} as NodeProperties)
    for (const name of ['inputs', 'outputs', 'inputFields', 'outputFields'] as const)
      if (properties[name]) properties[name] = recordsOf(properties[name]) as any
    fill(properties, { title: node.id, ...portsOf(node.type) })
    for (const field of [properties.inputFields ?? [], properties.outputFields ?? []].flat()) fill(field, {})
  }
  const usual = { type: 'default-edge', sourceAnchorId: 'output_default', targetAnchorId: 'input_default' } as const
  document.edges.forEach((edge, index) => fill(edge, { id: `edge${index}`, ...usual }))
  return document
}

/** Others write null where there is nothing. */
function fill<T extends object>(given: T, usual: Partial<T>) {
  for (const name of Object.keys(given) as (keyof T)[]) if (given[name] === null) delete given[name]
  for (const name of Object.keys(usual) as (keyof T)[]) given[name] ??= usual[name]!
}
