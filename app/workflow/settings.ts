/** The settings of a kind of node, which are told in tags and changed in a dialog. */
import { h, type Component } from 'vue'
import type { TextKey } from '../lang'
import type { WorkflowNode } from './document'
import NodeSettings from './NodeSettings.vue'
import NodeTags from './NodeTags.vue'

interface Settings<Data> {
  describe(data: Partial<Data>): string[]
  /** Like any `configComponent`: its prop is `node`, and it emits `updateProperties`. */
  form: Component
  title: TextKey
  /** For scripts. */
  wide?: boolean
}

type Shown = { node: WorkflowNode }

export function settings<Data extends object>({ describe, ...dialog }: Settings<Data>) {
  const texts = ({ properties }: WorkflowNode) => describe((properties.data ?? {}) as Partial<Data>)
  return {
    component: ({ node }: Shown) => h(NodeTags, { texts: texts(node) }),
    configComponent: ({ node }: Shown) => h(NodeSettings, { node, texts: texts(node), ...dialog }),
  }
}
