/** The newest log of a model server, its last part. */
import { open, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { newestServerLog } from '../../contract/file-name'
import type { ServerRecord } from '../../contract/record'
import { log } from '../log'

const keptCharacters = 100 * 1024

export async function readServerLog(record: ServerRecord) {
  const names = await readdir(log.root()).catch(error => {
    log.error('httpserver.serverLog.error', error)
    return []
  })
  const file = newestServerLog(names, record)
  if (!file) return { file: null, content: '' }
  const content = await readEnd(join(log.root(), file)).catch(error => {
    log.error('httpserver.serverLog.read.error', error)
    return ''
  })
  return { file, content }
}

/** Reads no more than it needs: a model may have written gigabytes. */
async function readEnd(path: string): Promise<string> {
  const handle = await open(path)
  try {
    const { size } = await handle.stat()
    // UTF-8 takes at most three bytes for one character of ours, and the first one may be cut.
    const length = Math.min(size, 3 * keptCharacters + 3)
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, size - length)
    return buffer.toString('utf8', 0, bytesRead).slice(-keptCharacters)
  } finally {
    await handle.close()
  }
}
