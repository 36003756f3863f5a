/** What the avatar knows: what it says and shows by itself, and what it answers. */
import type { DataStorageRecord } from '../lib/dataStorage'
import { labels } from './labels'

export type KnowledgeType = 'flowTalk' | 'user' | 'system' | 'flowVideo'
type RoomEventType = 'Enter' | 'Like' | 'Comment'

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

export const liveKnowledgeTypes = labels<KnowledgeType>({
  flowTalk: 'video.loopBroadcast',
  user: 'user.knowledge',
  system: 'common.system',
  flowVideo: 'video.loopContent',
})

export const liveSystemEventTypes = labels<RoomEventType>({
  Enter: 'user.enter',
  Like: 'user.like',
  Comment: 'user.comment',
})
