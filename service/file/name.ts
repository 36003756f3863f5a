/** File names made from texts, paths and web addresses; plain text work that also runs in a page. */

/** Marks an absolute path where a path below the data root is expected. */
export const absolutePath = (path: string) => `ABS://${path}`

/** The extension without its point, of a path or a web address. */
export function ext(path: string) {
  const place = path.replace(/^https?:\/\/[^/?#]*([^?#]*).*$/is, '$1')
  return /[^/\\]\.([^./\\\x00-\x1f]*)$/.exec(place)?.[1] ?? ''
}

/** A file name that every system accepts. */
export function textToName(text: string, ext = '', maximum = 100) {
  const ending = ext && `.${ext}`
  const name = shorten(text.replace(/[\\/:*?"<>|\s]/g, ''), maximum, ending)
  return (name || 'EMPTY') + ending
}

/** The last part of a path, cut to the maximum without losing its extension. */
export function pathToName(path: string, withExt = true, maximum = 100) {
  if (!path) return ''
  const [, base, ending] = /(?<![^/\\])([^/\\]*?)(\.[^./\\]*)?$/.exec(path)!
  const room = withExt && ending ? maximum - ending.length : maximum
  const name = (room > 0 ? shorten(base, room, ending) : base) || 'EMPTY'
  return withExt && ending ? name + ending : name
}

/** Cuts between characters, never inside one, so that the name with its ending fits the 255 bytes of a file name. */
export function shorten(name: string, maximum: number, ending = '') {
  let bytes = 255 - byteLength(ending)
  let result = ''
  for (const character of [...name].slice(0, maximum)) {
    bytes -= byteLength(character)
    if (bytes < 0) break
    result += character
  }
  return result
}

const encoder = new TextEncoder()
const byteLength = (text: string) => encoder.encode(text).length
