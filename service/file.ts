/** The files of the application: one service for the host and for every page process. */
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import * as content from './file/content'
import { download } from './file/download'
import * as folder from './file/folder'
import { createHub } from './file/hub'
import * as line from './file/line'
import { absolutePath, ext, pathToName, textToName } from './file/name'
import { createTemp } from './file/temp'
import { makeFolder } from './replace'
import type { Bytes, Content, DownloadOption, FileWorld, PathOption, TextLine } from './file/world'

export { absolutePath, ext, pathToName, textToName }
export type * from './file/world'
export type FileService = ReturnType<typeof createFileService>

type MoveOption = PathOption & { overwrite?: boolean }
/** With `beside` another file of that name stays, and the copy gets a number. */
type CopyOption = MoveOption & { beside?: boolean }

export function createFileService(world: FileWorld) {
  const { log } = world
  const dataRoot = async () => (await world.env()).dataRoot
  const dataRootDefault = async () => (await world.env()).dataRootDefault

  const fullPath = async (path: string) => {
    const root = await dataRoot()
    const mark = absolutePath('')
    return path.startsWith(mark) ? path.slice(mark.length) : join(root, path)
  }
  const place = async (path: string, option?: PathOption) => (option?.isDataPath ? fullPath(path) : path)

  // An empty data path is the data root itself, which nobody means to delete.
  const deletes = async (path: string, option?: PathOption) => {
    if (path) await folder.deletes(await place(path, option))
  }
  const temp = createTemp(dataRoot, log)
  const hub = createHub(dataRoot, world)

  return {
    fullPath,
    absolutePath,
    exists: async (path: string, option?: PathOption) => content.exists(await place(path, option)),
    isDirectory: async (path: string, option?: PathOption) => content.isDirectory(await place(path, option)),
    mkdir: async (path: string, option?: PathOption) => makeFolder(await place(path, option)),
    list: async (path: string, option?: PathOption) => folder.list(await place(path, option)),
    listAll: async (path: string, option?: PathOption) => folder.listAll(await place(path, option)),
    /** The mode holds for a new file; an old one keeps its rights. */
    write: async (path: string, data: Content, option?: PathOption & { mode?: number }) =>
      content.write(await place(path, option), data, option?.mode),
    writeStream: async (path: string, stream: Readable | ReadableStream, option?: PathOption) =>
      content.writeStream(await place(path, option), stream),
    writeBuffer: async (path: string, bytes: Bytes, option?: PathOption) =>
      content.write(await place(path, option), bytes),
    read: async (path: string, option?: PathOption & { encoding?: BufferEncoding }) =>
      content.readText(await place(path, option), option?.encoding),
    readBuffer: async (path: string, option?: PathOption) => content.readBytes(await place(path, option)),
    readStream: async (path: string, option?: PathOption) => content.readStream(await place(path, option)),
    readLine: async (path: string, callback: (text: string) => void, option?: PathOption) =>
      line.readLine(await place(path, option), callback),

    async clean(paths: string[], option?: PathOption) {
      for (const path of Array.isArray(paths) ? paths : []) {
        await deletes(path, option).catch(error => log.error(`CleanError: ${path}`, error))
      }
    },

    deletes,
    rename: async (from: string, to: string, option?: MoveOption) =>
      folder.move(await place(from, option), await place(to, option), option?.overwrite),
    async copy(from: string, to: string, option?: CopyOption) {
      const [source, target] = [await place(from, option), await place(to, option)]
      await (option?.beside ? folder.copyBeside(source, target) : folder.copy(source, target, option?.overwrite))
    },
    tempRoot: temp.tempRoot,
    tempName: temp.tempName,
    temp: temp.temp,
    tempDir: temp.tempDir,

    async watchText(path: string, callback: (text: TextLine) => void, option?: PathOption & { limit?: number }) {
      const target = path && (await place(path, option))
      return line.watchText(target, callback, option?.limit ?? 0, error => log.error(`WatchError: ${target}`, error))
    },

    appendText: async (path: string, text: string, option?: PathOption) =>
      line.appendText(await place(path, option), text),

    /** Without a path the file goes to the temp folder. */
    async download(url: string, path?: string | null, option: DownloadOption = {}) {
      const target = path ? await place(path, option) : await temp.temp(ext(url) || 'bin', 'download')
      await download(url, target, option.userAgent ?? world.userAgent(), option.progress)
      return target
    },

    ext,
    stat: async (path: string, option?: PathOption) => content.facts(await place(path, option)),
    textToName,
    pathToName,
    dataRoot,
    dataRootDefault,

    async isDataRootCustom() {
      const [own, usual] = [await dataRoot(), await dataRootDefault()].map(path => path.replace(/[\\/]+$/, ''))
      return !!usual && own !== usual
    },

    hubRootDefault: hub.hubRootDefault,
    hubRoot: hub.hubRoot,
    hubSave: hub.hubSave,
    hubSaveContent: hub.hubSaveContent,
    hubDelete: hub.hubDelete,
    hubFile: hub.hubFile,
    hubFullPath: hub.hubFullPath,
    isHubFile: hub.isHubFile,
    cacheForget: temp.cacheForget,
    cacheSet: temp.cacheSet,
    cacheGetPath: temp.cacheGetPath,
    cacheGet: temp.cacheGet,
    autoCleanTemp: temp.autoCleanTemp,
  }
}
