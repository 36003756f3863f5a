/** Texts in other character sets than UTF-8. */
import { decode, encode } from 'iconv-lite'
import { detect as guess } from 'jschardet'
import { Fault } from '../contract/fault'

/** The most likely character set, or null. */
function detect(bytes: Uint8Array) {
  const name = bytes.length ? guess(Buffer.from(bytes)).encoding : null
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
