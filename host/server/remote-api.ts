/** The requests that a model server on another machine understands. */
import { openAsBlob } from 'node:fs'
import { basename } from 'node:path'
import { isRecord, textOf } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import { send, type HttpRequest } from '../../service/http'
import { mainTranslate } from '../lang'
import { log } from '../log'

interface RemoteAnswer {
  code: number
  msg: string
  data: any
}

/** Small requests are answered at once; longer than this, in milliseconds, the server is taken for lost. */
const patience = 30_000
const never = new AbortController().signal

const post = (address: string, operation: string, signal = never, body?: object) =>
  ask(address, operation, AbortSignal.any([signal, AbortSignal.timeout(patience)]), body && JSON.stringify(body))

async function ask(
  address: string,
  operation: string,
  signal: AbortSignal,
  body?: HttpRequest['body'],
): Promise<RemoteAnswer> {
  try {
    const headers: Record<string, string> = typeof body === 'string' ? { 'Content-Type': 'application/json' } : {}
    const response = await send(`${address}/${operation}`, { method: 'POST', headers, body, signal })
    const text = await response.text()
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    const answer = JSON.parse(text)
    if (!isRecord(answer)) throw new Error(text.slice(0, 100))
    return { code: Number(answer.code), msg: textOf(answer.msg), data: answer.data }
  } catch (thrown) {
    if (signal.reason instanceof Fault) throw signal.reason
    log.error(`RemoteApi.${operation}.error`, faultText(thrown))
    throw new Fault(mainTranslate('error.remoteUnreachable', { address, reason: faultText(thrown) }))
  }
}

export const RemoteApi = {
  config: (address: string) => post(address, 'config'),
  submit: (address: string, body: object, signal: AbortSignal) => post(address, 'submit', signal, body),
  /** The output comes as text. */
  async query(address: string, token: unknown, signal: AbortSignal) {
    const answer = await post(address, 'query', signal, { token })
    const { status, logs } = isRecord(answer.data) ? answer.data : {}
    return { ...answer, status: textOf(status), logs: Buffer.from(textOf(logs), 'base64').toString() }
  },
  cancel: (address: string) => post(address, 'cancel'),
  /** Answers where the server keeps the file. */
  async upload(address: string, file: string | File, signal: AbortSignal): Promise<string> {
    const form = new (await import('undici')).FormData()
    if (typeof file === 'string') form.set('file', await openAsBlob(file), basename(file))
    else form.set('file', file)
    const { code, msg, data } = await ask(address, 'upload', signal, form)
    const stored = textOf(data?.file)
    if (code || !stored) throw new Fault(`Upload failed for ${typeof file === 'string' ? file : file.name}: ${msg}`)
    return stored
  },
}
