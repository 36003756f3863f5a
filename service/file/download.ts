/** Fetches a file from a web address. */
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
  await replaceFile(path, async draft => pipeline(receive, await writerTo(draft)))
}
