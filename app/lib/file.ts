/** Names and addresses of files. */
import { safeFileName } from '../../contract/file-name'

const types: Record<string, string> = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  mp4: 'video/mp4',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  svg: 'image/svg+xml',
}

/** Pages of others call some of these, such as those for blobs and sums. */
export const FileUtil = {
  /** In lower case, without the point. `$mapi.file.ext` leaves it as it is written, and knows addresses. */
  getExt: (path: string) => (path.includes('.') ? path.slice(path.lastIndexOf('.') + 1).toLowerCase() : ''),

  getBaseName(path: string, withExt = false) {
    const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
    return withExt || !name.includes('.') ? name : name.slice(0, name.lastIndexOf('.'))
  },

  /** Such as "1.5 MB"; a step is 1024. */
  formatSize(bytes: number) {
    const units = ['Bytes', 'KB', 'MB', 'GB']
    const step = bytes < 1 ? 0 : Math.min(units.length - 1, Math.floor(Math.log2(bytes) / 10))
    return `${+(bytes / 1024 ** step).toFixed(2)} ${units[step]}`
  },

  /** The path that a file address names; any other text comes back as it is. */
  urlToPath(url: string) {
    if (!/^file:\/\//i.test(url)) return url
    let path = url.slice('file://'.length)
    try {
      path = decodeURIComponent(path)
    } catch {
      // A plain path behind the scheme, with a "%" of its own.
    }
    return /^\/[a-z]:[/\\]/i.test(path) ? path.slice(1) : path
  },

  extensionToType: (extension: string) => (Object.hasOwn(types, extension) ? types[extension] : ''),

  /** `type` may be an extension. */
  bufferToBlob: (bytes: BlobPart, type: string) =>
    new Blob([bytes], { type: type.includes('/') ? type : FileUtil.extensionToType(type) }),

  base64ToBuffer: (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0)),
  blobToFile: (blob: Blob, name: string) => new File([blob], name, { type: blob.type }),
  urlToBlob: async (url: string) => (await fetch(url)).blob(),

  blobToBase64Url: (blob: Blob) =>
    new Promise<string>((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(reader.result as string)
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(blob)
    }),

  md5File: (file: Blob) => FileUtil.md5Stream(file.stream()),

  async md5Stream(stream: ReadableStream<Uint8Array>) {
    const { md5 } = await import('js-md5')
    const sum = md5.create()
    const reader = stream.getReader()
    for (let part = await reader.read(); !part.done; part = await reader.read()) sum.update(part.value)
    return sum.hex()
  },
}

export const isWebAddress = (text: string) => /^https?:\/\//i.test(text)

/** What a page plays or shows: an address stays as it is, a plain path becomes one. */
export function mediaAddress(source: string | null | undefined): string {
  if (!source) return ''
  if (/^(file|https?|data):/i.test(source)) return source.replace(/^file:\/\/file:\/\/\/?/, 'file:///')
  return `file://${source.replace(/[%#?]/g, encodeURIComponent)}`
}

/** The name under which a result is saved, with the extension of its file. A title may hold anything. */
export function titleToFileName(title: string, file: string) {
  const extension = $mapi.file.ext(file)
  return $mapi.file.pathToName(safeFileName(extension ? `${title}.${extension}` : title), true, 255)
}
