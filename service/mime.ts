/** For all host code: content types by extension, Base64 of bytes, sizes for people, and digests of files. */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'

const MIME_TYPES: Record<string, string> = {
  html: 'text/html',
  htm: 'text/html',
  js: 'application/javascript',
  css: 'text/css',
  json: 'application/json',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  webp: 'image/webp',
  woff: 'font/woff',
  woff2: 'font/woff2',
  ttf: 'font/ttf',
  otf: 'font/otf',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  wav: 'audio/wav',
  wasm: 'application/wasm',
  eot: 'application/vnd.ms-fontobject',
}

export const MimeUtil = {
  MIME_TYPES,

  /** The extension may come in capitals and with its point. */
  getMimeByExt(ext: string, fallback = '') {
    const name = ext.toLowerCase().replace(/^\./, '')
    return Object.hasOwn(MIME_TYPES, name) ? MIME_TYPES[name] : fallback
  },

  getMimeByPath: (path: string, fallback = '') => MimeUtil.getMimeByExt(path.split('.').pop()!, fallback),

  streamToBase64: async (stream: Readable) => (await buffer(stream)).toString('base64'),
  bufferToBase64: (bytes: Uint8Array) => Buffer.from(bytes).toString('base64'),
  base64ToBuffer: (text: string) => Buffer.from(text.replace(/^data:.*?base64,/s, ''), 'base64'),

  formatSize(bytes: number) {
    if (bytes < 1024) return `${bytes}B`
    const power = bytes < 1024 ** 2 ? 1 : bytes < 1024 ** 3 ? 2 : 3
    return `${(bytes / 1024 ** power).toFixed(2)}${['KB', 'MB', 'GB'][power - 1]}`
  },

  async md5(path: string) {
    const hash = createHash('md5')
    for await (const chunk of createReadStream(path)) hash.update(chunk)
    return hash.digest('hex')
  },
}
