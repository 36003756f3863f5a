/** What a process hands to its file service, and the shapes that the service speaks. */
import type { AppEnv } from '../../contract/record'
import type { Log } from '../log'

export interface FileWorld {
  /** The application's folders; waits until they are known. */
  env(): Promise<AppEnv>
  /** The configured hub root, or the empty text for the default one. */
  hubRoot(): Promise<string>
  /** Only a file that was listed is ever deleted with its records. Called before it is there. */
  listMade(path: string): Promise<void>
  userAgent(): string
  log: Log
}

/** With `isDataPath` the path stands below the data root, unless it begins with "ABS://". */
export interface PathOption {
  isDataPath?: boolean
}

export type Bytes = NodeJS.ArrayBufferView | ArrayBuffer
export type Content = string | { content: string | Bytes }

export interface FileEntry {
  name: string
  pathname: string
  isDirectory: boolean
  size: number
  /** Milliseconds since the epoch, with fractions; so in the other records. */
  lastModified: number
}

export interface TreeEntry {
  name: string
  /** Below the listed folder, with "/" on every system. */
  path: string
  isDirectory: false
  size: number
  lastModified: number
}

export interface FileFacts {
  size: number
  isDirectory: boolean
  lastModified: number
}

export interface TextLine {
  /** Counts from 0 at the start of the file. */
  num: number
  text: string
}

export interface TextWatcher {
  stop(): void
}

export interface DownloadOption extends PathOption {
  userAgent?: string
  /** Gets the received share, from 0 to 1, and the total in bytes; never called when the server gives no length. */
  progress?: ((share: number, total: number) => void) | null
}

/** How a new file of the hub is named. */
export interface HubNameOption {
  /** Otherwise the name below the hub root comes back. True by default. */
  returnFullPath?: boolean
  saveGroup?: string
  /** A pattern such as "video/{year}/{name}"; its own values come from `savePathParam`. */
  savePath?: string | null
  savePathParam?: Record<string, unknown>
}

export interface HubSaveOption extends HubNameOption {
  ext?: string | null
  /** A file that is in the hub already stays where it is. */
  ignoreWhenInHub?: boolean
  /** Moves the file instead of copying it. */
  cleanOld?: boolean
  /** Nobody writes to the source any more, so the hub may share its content instead of copying it. */
  isFinal?: boolean
}

export interface HubDeleteOption {
  /** The path stands below the hub root. */
  isDataPath?: boolean
  ignoreWhenNotInHub?: boolean
  tryLaterWhenFailed?: boolean
}
