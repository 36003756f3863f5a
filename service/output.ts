/** Turns the bytes that programs print into text; on Windows these are often in the system's code page. */
import iconv from 'iconv-lite'

export const systemEncoding = process.platform === 'win32' ? 'cp936' : 'utf8'

/** Decodes output of unknown encoding as a whole. */
export function decodeOutput(bytes: Buffer) {
  return utf8Text(bytes, false) ?? iconv.decode(bytes, 'cp936')
}

/**
 * Decodes a program's output chunk by chunk; a character that is split over two chunks stays whole. Output that is
 * valid UTF-8 is read so, whatever the encoding. A call without bytes hands out what is left.
 */
export function outputDecoder(encoding: string): (bytes?: Buffer) => string {
  if (/^utf-?8$/i.test(encoding)) {
    const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
    return bytes => decoder.decode(bytes, { stream: bytes !== undefined })
  }
  let rest = Buffer.alloc(0)
  return bytes => {
    const all = bytes ? Buffer.concat([rest, bytes]) : rest
    const text = utf8Text(all, true)
    const length = text === null ? wholeCharacters(all) : Buffer.byteLength(text)
    rest = bytes ? all.subarray(length) : Buffer.alloc(0)
    if (!bytes) return iconv.decode(all, encoding)
    return text ?? iconv.decode(all.subarray(0, length), encoding)
  }
}

/** Null when the bytes are not UTF-8. A last character that is `cut` short is left out. */
function utf8Text(bytes: Buffer, cut: boolean) {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes, { stream: cut })
  } catch {
    return null
  }
}

/** In the double-byte code pages a byte from 0x81 on begins a character of two. */
function wholeCharacters(bytes: Buffer) {
  let at = 0
  while (at < bytes.length) at += bytes[at] > 0x80 ? 2 : 1
  return at > bytes.length ? bytes.length - 1 : bytes.length
}
