/** For all host code: texts in other alphabets, digests and ciphers, and the maker's packed result files. */
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'
import { Fault } from '../contract/fault'
import { fileXzipDecode, fileXzipEncode } from './xzip'

const base32Alphabet = 'abcdefghijklmnopqrstuvwxyz234567'

export const EncodeUtil = {
  base32Alphabet,

  /** Lower case and without padding. */
  base32Encode(text: string) {
    const bits = [...Buffer.from(text)].map(byte => byte.toString(2).padStart(8, '0')).join('')
    return (bits.match(/.{1,5}/g) ?? []).map(five => base32Alphabet[parseInt(five.padEnd(5, '0'), 2)]).join('')
  },

  base32Decode(text: string) {
    const bits = [...text].map(character => {
      const value = base32Alphabet.indexOf(character)
      if (value < 0) throw new Fault(`Invalid Base32 character: ${character}`)
      return value.toString(2).padStart(5, '0')
    })
    return Buffer.from((bits.join('').match(/.{8}/g) ?? []).map(byte => parseInt(byte, 2))).toString()
  },

  base64Encode: (text: string) => Buffer.from(text).toString('base64'),
  /** Takes the URL-safe form and missing padding too. */
  base64Decode: (text: string) => Buffer.from(text, 'base64').toString(),

  md5: (text: string) => createHash('md5').update(text).digest('hex'),

  /** AES-128 in ECB mode, as the maker's services speak it. The key has 16 bytes. */
  aesEncode(text: string, key: string) {
    const cipher = createCipheriv('aes-128-ecb', key, null)
    return cipher.update(text, 'utf8', 'base64') + cipher.final('base64')
  },

  aesDecode(text: string, key: string) {
    const decipher = createDecipheriv('aes-128-ecb', key, null)
    return decipher.update(text, 'base64', 'utf8') + decipher.final('utf8')
  },

  fileXzipEncode,
  fileXzipDecode,
}
