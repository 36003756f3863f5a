/** Writes files so that a full disk, a broken connection or a crash leaves the old one as it was. */
import { access, chmod, constants, link, mkdir, realpath, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { StrUtil } from './text'

type Fill = (draft: string) => Promise<unknown>

/** Replaces a file's content: links stay links, and the file keeps its rights. */
export async function replaceFile(path: string, fill: Fill) {
  const old = await stat(path).catch(() => null)
  // A device or pipe is written to, not replaced; a folder gives the system's error.
  if (old && !old.isFile()) return void (await fill(path))
  await throughDraft(old ? await realpath(path) : path, async draft => {
    await fill(draft)
    if (old) await chmod(draft, old.mode)
  })
}

export async function makeFolder(path: string) {
  await mkdir(path, { recursive: true }).catch(async error => {
    // Of a read-only disk, too, Node.js says that the folder is not there.
    if (error.code === 'ENOENT') await access(dirname(error.path), constants.W_OK)
    throw error
  })
}

export const isDraft = (name: string) => /^\.[\da-zA-Z]{16}\.part$/.test(name)

/** Lets `fill` make a draft beside the target, which takes the target's place once it is whole. */
export async function throughDraft(
  target: string,
  fill: Fill,
  take: (from: string, to: string) => Promise<void> = rename,
) {
  const folder = dirname(target)
  await makeFolder(folder)
  const draft = join(folder, `.${StrUtil.randomString(16)}.part`)
  try {
    await fill(draft)
    await take(draft, target)
  } catch (error) {
    await rm(draft, { recursive: true, force: true })
    throw error
  }
}

/** Renames a file unless something has taken the new name meanwhile, which then fails with EEXIST. */
export async function renameToFree(from: string, to: string) {
  try {
    await link(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error
    // A folder, or a disk where no file can have two names.
    return rename(from, to)
  }
  await rm(from)
}
