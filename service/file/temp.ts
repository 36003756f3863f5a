/** Short-lived files and folders under names of their own, and small values kept for about a day. */
import { join } from 'node:path'
import { safeFileName } from '../../contract/file-name'
import { EncodeUtil } from '../encode'
import type { Log } from '../log'
import { makeFolder } from '../replace'
import { StrUtil } from '../text'
import { exists, readText, write } from './content'
import { deletes, list } from './folder'

export function createTemp(dataRoot: () => Promise<string>, log: Log) {
  const tempRoot = async () => {
    const folder = join(await dataRoot(), 'temp')
    await makeFolder(folder)
    return folder
  }
  const unique = (prefix: string) => `${prefix}_${Date.now()}_${StrUtil.randomString()}`
  /** Extensions may come from outside programs; no part of the name leads out of the folder. */
  const tempName = async (ext = 'tmp', prefix = 'file', suffix = '') =>
    safeFileName(`${unique(prefix)}${suffix && `_${suffix}`}.${ext}`)
  const cacheFile = async (key: unknown) => join(await tempRoot(), `FileCache_${EncodeUtil.md5(canonical(key))}`)

  return {
    tempRoot,
    tempName,
    temp: async (ext?: string, prefix?: string, suffix?: string) =>
      join(await tempRoot(), await tempName(ext, prefix, suffix)),

    async tempDir(prefix = 'dir') {
      const folder = join(await tempRoot(), unique(prefix))
      await makeFolder(folder)
      return folder
    },

    /** Deletes files of the temp folder that are at least so many days old; folders stay. */
    async autoCleanTemp(days = 7) {
      for (const { pathname, isDirectory, lastModified } of await list(await tempRoot())) {
        if (isDirectory || Math.floor((Date.now() - lastModified) / 86_400_000) < days) continue
        try {
          await deletes(pathname)
          log.info('AutoCleanTemp.Clean', pathname)
        } catch (error) {
          log.error(`CleanError: ${pathname}`, error)
        }
      }
    },

    cacheForget: async (key: unknown) => deletes(await cacheFile(key)),
    cacheSet: async (key: unknown, value: unknown) => write(await cacheFile(key), JSON.stringify(value ?? null)),
    cacheGet,

    /** The stored value while it names a file that still exists. */
    async cacheGetPath(key: unknown): Promise<string | null> {
      const path = await cacheGet(key)
      if (!path) return null
      if (typeof path === 'string' && (await exists(path))) return path
      await deletes(await cacheFile(key))
      return null
    },
  }

  async function cacheGet(key: unknown): Promise<any> {
    const text = await readText(await cacheFile(key))
    try {
      return text ? JSON.parse(text) : null
    } catch {
      return null
    }
  }
}

/** JSON text that is the same whatever order the members of its objects came in. */
const canonical = (key: unknown) =>
  JSON.stringify(key, (_, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
      : value,
  )
