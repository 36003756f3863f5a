/** Texts in other character sets than UTF-8. */
import { decode, encode } from 'iconv-lite'
import { detect as guess } from 'jschardet'
import { Fault } from '../contract/fault'

/** Those in which texts are still found. With rare ones among them a short text is easily taken for one of those. */
const detectEncodings =
  'ascii utf-8 utf-16le utf-16be gb18030 big5 shift_jis euc-jp euc-kr windows-1251 windows-1252'.split(' ')

/** The most likely character set, or null. */
function detect(bytes: Uint8Array) {
  const name = bytes.length ? guess(Buffer.from(bytes), { detectEncodings }).encoding : null
  return name?.toLowerCase() === 'utf-8' ? 'UTF-8' : name
}

function known(bytes: Uint8Array) {
  const name = detect(bytes)
  if (!name) throw new Fault('Unknown character set')
  return name
}

export const CharsetUtil = {
  /** Reads a text again that was decoded in the wrong character set. */
  convert: (text: string, to = 'utf8', from = known(Buffer.from(text))) => decode(encode(text, from), to),

  bufferToUtf8: (bytes: Uint8Array) => decode(bytes, known(bytes)),
  detect,
}
