/** Fetches a file from a web address. */
import { statfs } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { Fault } from '../../contract/fault'
import { longestSilence, send } from '../http'
import { replaceFile } from '../replace'
import { writerTo } from '../stream'
import type { DownloadOption } from './world'

export async function download(url: string, path: string, userAgent: string, progress?: DownloadOption['progress']) {
  // Packed on the way, the received bytes could not be held against the announced length.
  const headers = { 'User-Agent': userAgent, 'Accept-Encoding': 'identity' }
  const response = await send(url, { headers, silence: longestSilence })
  if (!response.ok) {
    response.drop()
    throw new Fault(`DownloadError:${url}`)
  }
  const total = Number.parseInt(String(response.headers['content-length']))
  const packed = 'content-encoding' in response.headers
  let received = 0
  async function* receive() {
    try {
      for await (const chunk of response.body) {
        received += chunk.length
        if (total) progress?.(received / total, total)
        yield chunk
      }
    } catch (cause) {
      // The client says no more than "terminated".
      throw new Fault(`DownloadError:${url}`, { cause })
    }
    if (total && !packed && received !== total) throw new Fault(`DownloadError:${url}`)
  }
  await writeReceived(path, receive())
}

/** Bytes that stay free for the system and all other work, and those between two looks. What is smaller always fits. */
const reserve = 200_000_000
const stride = 20_000_000

/** Writes what another machine sends. However much that is, it does not fill the disk, and nothing half is left. */
export const writeReceived = (path: string, chunks: AsyncIterable<Uint8Array>) =>
  replaceFile(path, async draft => {
    async function* whileThereIsRoom() {
      let unseen = 0
      for await (const chunk of chunks) {
        unseen += chunk.length
        if (unseen > stride) {
          unseen = 0
          const { blocks, bavail, bsize } = await statfs(draft)
          // Some drives of other machines tell nothing.
          if (blocks && bavail * bsize < reserve) throw new Fault('ENOSPC: the rest of the disk is for other work')
        }
        yield chunk
      }
    }
    await pipeline(whileThereIsRoom, await writerTo(draft))
  })
