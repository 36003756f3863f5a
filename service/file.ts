/** The files of the application: one service for the host and for every page process. */
import type { Readable } from 'node:stream'
import type {
  Bytes,
  Content,
  DownloadOption,
  FileEntry,
  FileFacts,
  FileWorld,
  HubDeleteOption,
  HubNameOption,
  HubSaveOption,
  PathOption,
  TextLine,
  TextWatcher,
  TreeEntry,
} from './file/world'

export { absolutePath, ext, pathToName, textToName } from './file/name'
export type * from './file/world'
export type FileService = ReturnType<typeof createFileService>

const soon = (): never => {
  throw new Error('Not there yet')
}

export function createFileService(_world: FileWorld) {
  return {
    fullPath: soon as (path: string) => Promise<string>,
    absolutePath: (path: string) => `ABS://${path}`,
    exists: soon as (path: string, option?: PathOption) => Promise<boolean>,
    isDirectory: soon as (path: string, option?: PathOption) => Promise<boolean>,
    mkdir: soon as (path: string, option?: PathOption) => Promise<void>,
    list: soon as (path: string, option?: PathOption) => Promise<FileEntry[]>,
    listAll: soon as (path: string, option?: PathOption) => Promise<TreeEntry[]>,
    write: soon as (path: string, content: Content, option?: PathOption) => Promise<void>,
    writeStream: soon as (path: string, stream: Readable | ReadableStream, option?: PathOption) => Promise<void>,
    writeBuffer: soon as (path: string, bytes: Bytes, option?: PathOption) => Promise<void>,
    read: soon as (path: string, option?: PathOption & { encoding?: BufferEncoding }) => Promise<string | null>,
    readBuffer: soon as (path: string, option?: PathOption) => Promise<Buffer | null>,
    readStream: soon as (path: string, option?: PathOption) => Promise<Readable>,
    readLine: soon as (path: string, callback: (line: string) => void, option?: PathOption) => Promise<void>,
    clean: soon as (paths: string[], option?: PathOption) => Promise<void>,
    deletes: soon as (path: string, option?: PathOption) => Promise<void>,
    rename: soon as (from: string, to: string, option?: PathOption & { overwrite?: boolean }) => Promise<void>,
    copy: soon as (from: string, to: string, option?: PathOption & { overwrite?: boolean }) => Promise<void>,
    tempRoot: soon as () => Promise<string>,
    tempName: soon as (ext?: string, prefix?: string, suffix?: string) => Promise<string>,
    temp: soon as (ext?: string, prefix?: string, suffix?: string) => Promise<string>,
    tempDir: soon as (prefix?: string) => Promise<string>,
    watchText: soon as (
      path: string,
      callback: (line: TextLine) => void,
      option?: PathOption & { limit?: number },
    ) => Promise<TextWatcher>,
    appendText: soon as (path: string, text: string, option?: PathOption) => Promise<void>,
    download: soon as (url: string, path?: string | null, option?: DownloadOption) => Promise<string>,
    ext: soon as (path: string) => string,
    stat: soon as (path: string, option?: PathOption) => Promise<FileFacts>,
    textToName: soon as (text: string, ext?: string, maximum?: number) => string,
    pathToName: soon as (path: string, withExt?: boolean, maximum?: number) => string,
    dataRoot: soon as () => Promise<string>,
    dataRootDefault: soon as () => Promise<string>,
    isDataRootCustom: soon as () => Promise<boolean>,
    hubRootDefault: soon as () => Promise<string>,
    hubRoot: soon as () => Promise<string>,
    hubSave: soon as (path: string, option?: HubSaveOption) => Promise<string>,
    hubSaveContent: soon as (content: Content, option: HubNameOption & { ext: string }) => Promise<string>,
    hubDelete: soon as (path: string, option?: HubDeleteOption) => Promise<void>,
    hubFile: soon as (ext: string, option?: HubNameOption & { autoCreateDir?: boolean }) => Promise<string>,
    hubFullPath: soon as (path: string) => Promise<string>,
    isHubFile: soon as (path: string) => Promise<boolean>,
    cacheForget: soon as (key: unknown) => Promise<void>,
    cacheSet: soon as (key: unknown, value: unknown) => Promise<void>,
    cacheGetPath: soon as (key: unknown) => Promise<string | null>,
    cacheGet: soon as (key: unknown) => Promise<any>,
    autoCleanTemp: soon as (days?: number) => Promise<void>,
  }
}
