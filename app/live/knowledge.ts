/** What the avatar knows: what it says and shows by itself, and what it answers. */
import { translate, type TextKey } from '../lang'
import type { DataStorageRecord } from '../lib/dataStorage'

export type KnowledgeType = 'flowTalk' | 'user' | 'system' | 'flowVideo'
export type RoomEventType = 'Enter' | 'Like' | 'Comment'

export interface KnowledgeContent {
  /** Only then the avatar uses it. */
  enable: boolean
  type: KnowledgeType
  /** The event in the room that a record of type "system" answers. */
  systemType: RoomEventType
  tags: string[]
  /** Separated by commas. */
  keywords: string
  reply: string
  /** Said in turn with the reply. */
  replies: { value: string }[]
  /** A video in the hub, or empty. */
  url: string
}

export type KnowledgeRecord = DataStorageRecord & { content: KnowledgeContent }

const labels = <Value extends string>(texts: Record<Value, TextKey>) => {
  const all = Object.entries(texts) as [Value, TextKey][]
  return {
    options: () => all.map(([value, text]) => ({ value, label: translate(text) })),
    /** A value that is not known is its own label. */
    labelOf: (value: string) => (Object.hasOwn(texts, value) ? translate(texts[value as Value]) : value),
  }
}

export const knowledgeTypes = labels<KnowledgeType>({
  flowTalk: 'video.loopBroadcast',
  user: 'user.knowledge',
  system: 'common.system',
  flowVideo: 'video.loopContent',
})

export const roomEventTypes = labels<RoomEventType>({
  Enter: 'user.enter',
  Like: 'user.like',
  Comment: 'user.comment',
})
