/** `/api/upload`: files that outside programs bring along, as a form or inside JSON. They stay until the user deletes them. */
import { randomUUID } from 'node:crypto'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { callbackify, promisify } from 'node:util'
import { Router } from 'express'
import multer, { diskStorage, MulterError } from 'multer'
import { recordOf, textOf } from '../../contract/data'
import { safeFileName } from '../../contract/file-name'
import { shorten } from '../../service/file/name'
import { file } from '../services'
import { guardRoute, Refusal, sendReply, type Fields } from './reply'

const largest = 2 * 1024 ** 3

const dataUrlExtensions: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'audio/wav': 'wav',
  'audio/mpeg': 'mp3',
  'audio/mp3': 'mp3',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
  'text/plain': 'txt',
  'application/json': 'json',
}

const receive = promisify(
  multer({
    // Only a whole file gets to the others. What a crash leaves of one is deleted with what is temporary.
    storage: diskStorage({
      destination: (_request, _file, answer) => callbackify(file.tempRoot)(answer),
    }),
    limits: { fileSize: largest },
    defParamCharset: 'utf8',
  }).single('file'),
)

async function uploadsFolder() {
  const folder = join(await file.tempRoot(), 'uploads')
  await file.mkdir(folder)
  return folder
}

function newName(extension: string) {
  const ending = extension && `.${shorten(safeFileName(extension), 20)}`
  return `${Date.now()}_${randomUUID().replaceAll('-', '').slice(0, 12)}${ending}`
}

async function keepUploaded({ path, originalname, size, mimetype }: Express.Multer.File) {
  const kept = join(await uploadsFolder(), newName(file.ext(originalname)))
  await rename(path, kept)
  return { path: kept, name: originalname, size, mime: mimetype }
}

async function readEncoded(text: string) {
  if (!/^data:/i.test(text)) {
    // Such as a path: what is left of it without its other characters would be kept as a file.
    if (!/^[\w+/=\s-]*$/.test(text)) throw new Refusal('fileBase64 is no Base64')
    return { bytes: Buffer.from(text, 'base64'), mime: 'application/octet-stream' }
  }
  // Browsers name the codecs of a recording, with a comma between them, where a comma begins the data.
  const plain = text.replace(/^(data:[^;,]*);.*(;base64,[^;,]*)$/is, '$1$2')
  const read = await fetch(plain).catch(() => {
    throw new Refusal('fileBase64 is no valid data URL')
  })
  const [mime] = read.headers.get('content-type')!.split(';')
  return { bytes: Buffer.from(await read.arrayBuffer()), mime }
}

async function keepEncoded({ fileBase64, name: wanted }: Fields) {
  const text = textOf(fileBase64)
  if (!text) throw new Refusal('Missing file (multipart) or fileBase64 (JSON)')
  const { bytes, mime } = await readEncoded(text)
  const own = safeFileName(textOf(wanted).split(/[/\\]/).at(-1)!)
  const isName = !/^\.{0,2}$/.test(own) && Buffer.byteLength(own) <= 255
  const name = isName ? own : newName(file.ext(own) || dataUrlExtensions[mime] || 'bin')
  const path = join(await uploadsFolder(), name)
  await file.writeBuffer(path, bytes)
  return { path, name, size: bytes.length, mime }
}

export const uploadRoutes = Router()

uploadRoutes.post(
  '/',
  guardRoute(async (request, response) => {
    await receive(request, response).catch(error => {
      if (error instanceof MulterError && error.code === 'LIMIT_FILE_SIZE') throw new Refusal(error.message, 413)
      // Only what the disk refuses has a code of the system.
      throw error.errno ? error : new Refusal(error.message)
    })
    const kept = await (request.file ? keepUploaded(request.file) : keepEncoded(recordOf(request.body)))
    sendReply(response, 200, { code: 0, data: { ...kept, path: kept.path.replaceAll('\\', '/') } })
  }),
)
