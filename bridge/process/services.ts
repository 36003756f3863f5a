/** What a page's process does for its page. */
import { resolve } from 'node:path'
import type { ZipFile } from 'yazl'
import type { AppEnv } from '../../contract/record'
import { commandLineTool } from '../../service/command-line-tool'
import { createFileService } from '../../service/file'
import type { FileWorld } from '../../service/file/world'
import { collect, type CollectOption, type Log } from '../../service/log'
import { maker } from '../../service/maker'
import { MiscService } from '../../service/misc'
import { platformMemory } from '../../service/platform'
import { createShellService, resourcesFolder } from '../../service/shell'
import type { ZipOption } from '../../service/zip'

interface ProcessWorld {
  /** The record that the page has told of, or waits for it. */
  env(): Promise<AppEnv>
  /** The same at once; fails while it is not known. */
  envNow(): AppEnv
  hubRoot: FileWorld['hubRoot']
  listMade: FileWorld['listMade']
  log: Log
}

/** What a page may do with an archive before it is closed. */
type OpenArchive = Pick<ZipFile, 'addFile' | 'addBuffer' | 'addEmptyDirectory'>

type PageZipOption = Omit<ZipOption, 'end'> & { end?: ((archive: OpenArchive) => void | Promise<void>) | null }

export type Services = ReturnType<typeof createServices>

export function createServices({ env, envNow, hubRoot, listMade, log }: ProcessWorld) {
  const shell = createShellService({ log })
  const packaged = process.env.IS_PACKAGED === 'true'
  return {
    file: createFileService({ env, hubRoot, listMade, userAgent: shell.getUserAgent, log }),
    shell: {
      ...shell,
      platformMemory,
      resourcePathResolve: async (path: string) => {
        const { appRoot } = await env()
        return resolve(packaged ? resourcesFolder() : appRoot, path)
      },
      extraPathResolve: async (path: string) => {
        await env()
        return resolve(resourcesFolder(), 'extra', path)
      },
    },
    misc: {
      ...MiscService,
      zip: (path: string, folder: string, { end, ...option }: PageZipOption = {}) =>
        MiscService.zip(path, folder, {
          ...option,
          end: end && (archive => end(operationsOf(archive))),
        }),
    },
    commandLineTool,
    maker,
    log: {
      collect: async (option?: CollectOption) => collect(resolve(envNow().dataRoot, 'logs'), option),
    },
  }
}

/** The archive itself cannot travel to the page. */
const operationsOf = (archive: ZipFile): OpenArchive => ({
  addFile: (...args) => archive.addFile(...args),
  addBuffer: (...args) => archive.addBuffer(...args),
  addEmptyDirectory: (...args) => archive.addEmptyDirectory(...args),
})
