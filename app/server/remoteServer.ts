/** Reads what a model server on another machine says of itself, to add it. */
import { jsonOf, recordOf, textOf } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import { safeFileName } from '../../contract/file-name'
import { checkPackageConfig, PackageFault, packageRecord } from '../../contract/model-package'
import type { ServerRecord } from '../../contract/record'
import { translate } from '../lang'
import { shownError } from '../lib/error'
import { StringUtil } from '../lib/text'

/** How long the server may take to say what it is, in milliseconds. */
const patience = 30_000

/** The address without what users add to it. */
export function baseUrl(typed: string): string {
  const url = typed
    .trim()
    .replace(/\/$/, '')
    .replace(/\/config$/, '')
  return !url || /^https?:\/\//i.test(url) ? url : `http://${url}`
}

/** The server as it can be added. */
export async function readRemoteServer(url: string): Promise<ServerRecord> {
  // Behind a mistyped address there may be a page of the web.
  const request = { url: `${url}/config`, method: 'POST', responseType: 'text', timeLimit: patience } as const
  const answer = recordOf(jsonOf(await $mapi.misc.request(request)))
  if (answer.code !== 0) throw new Fault(textOf(answer.msg) || 'Remote config request failed')
  const data = recordOf(answer.data)
  for (const field of ['name', 'version', 'title'])
    if (!data[field]) throw new Fault(`Missing '${field}' in remote config`)
  try {
    const localPath = safeFileName(`${data.name}_${data.version}_${StringUtil.random(16)}`)
    const record = packageRecord(checkPackageConfig(data), { type: 'remote', localPath })
    return { ...record, autoStart: true, setting: {}, remoteConfig: { url } }
  } catch (error) {
    if (!(error instanceof PackageFault)) throw error
    throw new Fault(translate(error.key, { path: url, ...error.params }))
  }
}

/** Some failures have no words of their own, and the network's say little. */
export function connectionProblem(error: unknown) {
  const reason = faultText(error)
  const isUnreached = /^(connect|getaddrinfo) E|^Invalid URL/.test(reason)
  return isUnreached
    ? translate('error.noModelServer', { reason })
    : shownError(reason) || translate('error.networkError')
}
