/** How a node and its state are shown, wherever that is. */
import {
  mdiCheckCircle,
  mdiCheckCircleOutline,
  mdiInformation,
  mdiPauseCircle,
  mdiPlayCircleOutline,
  mdiShapeSquareRoundedPlus,
} from '@mdi/js'
import type { TextKey } from '../lang'
import { builtinNodeDefinitions } from './definitions'
import type { NodeRunStatus, WorkflowNode } from './document'
import { functionCallColor, functionOf } from './functions'

export const definitionOf = ({ type }: WorkflowNode) => builtinNodeDefinitions.find(one => one.type === type)

export function lookOf(node: WorkflowNode): { icon: string; color?: string } {
  const { icon = mdiShapeSquareRoundedPlus, color } = definitionOf(node) ?? {}
  const called = functionOf(node)
  return called ? { icon: called.icon, color: functionCallColor(called.name) } : { icon, color }
}

interface StatusLook {
  label: TextKey
  /** Of a pill. */
  tone: 'idle' | 'busy' | 'good' | 'bad' | 'note'
  /** While the node runs something turns in its place. */
  icon: string
  /** What is told when the node itself says nothing. */
  tip: TextKey
}

const statusLooks: Record<NodeRunStatus, StatusLook> = {
  idle: { label: '未运行', tone: 'idle', icon: mdiPlayCircleOutline, tip: '待运行' },
  running: { label: '运行中', tone: 'busy', icon: '', tip: '正在运行' },
  success: { label: '成功', tone: 'good', icon: mdiCheckCircle, tip: '运行成功' },
  error: { label: '失败', tone: 'bad', icon: mdiInformation, tip: '运行出现错误' },
  pause: { label: '暂停', tone: 'note', icon: mdiPauseCircle, tip: '已暂停' },
  success_ignore: { label: '条件分支未激活', tone: 'idle', icon: mdiCheckCircleOutline, tip: '条件分支未激活' },
}

export const lookOfStatus = (status: NodeRunStatus = 'idle') => statusLooks[status] ?? statusLooks.idle
