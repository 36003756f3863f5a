/**
 * Lists what the hub has made, a list a day. Only a file that stands there with its very path is ever deleted: all others
 * in the hub's folders are the user's, whatever they are called.
 */
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { appendText } from './line'

export const madeLists = (dataRoot: string) => join(dataRoot, 'hub-made')

/** Files lie in a folder for their day. */
const listOf = (path: string, dataRoot: string) => join(madeLists(dataRoot), basename(dirname(path)))

/** "+" for what has been made, "-" for what is gone: the last line about a path holds. */
type Mark = '+' | '-'

export const markLine = (mark: Mark, path: string) => `${mark}${path}\n`

/** The paths whose last line has the mark. */
export function marked(mark: Mark, lines: string) {
  const paths = new Set<string>()
  for (const line of lines.split('\n')) {
    if (line[0] === mark) paths.add(line.slice(1))
    else paths.delete(line.slice(1))
  }
  return paths
}

/** What has to be added to which list. */
export function madeLines(mark: Mark, paths: Iterable<string>, dataRoot: string) {
  const lines = new Map<string, string>()
  for (const path of paths) {
    const list = listOf(path, dataRoot)
    lines.set(list, (lines.get(list) ?? '') + markLine(mark, path))
  }
  return lines
}

export async function listMade(mark: Mark, paths: Iterable<string>, dataRoot: string) {
  for (const [list, lines] of madeLines(mark, paths, dataRoot)) await appendText(list, lines)
}

export async function onlyMade(paths: string[], dataRoot: string) {
  const lists = new Set(paths.map(path => listOf(path, dataRoot)))
  // Where a list cannot be read, its files stay.
  const texts = await Promise.all(Array.from(lists, list => readFile(list, 'utf8').catch(() => '')))
  const made = marked('+', texts.join(''))
  return paths.filter(path => made.has(path))
}
