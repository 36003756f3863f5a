import '../test/mapi'
import { expect, test } from 'vitest'
import { httpApiDocEn, httpApiDocZh } from '../contract/documents'
import { functionCallRegistry } from './workflow/functions'

/** The tools in an API document, each with its example. */
const rowsOf = (document: string) =>
  [...document.matchAll(/^\| `(\w+)` +\| .*? \| `({.*})` +\|$/gm)].map(
    ([, name, example]) => [name, Object.keys(JSON.parse(example))] as const,
  )

test('every field that the documents name is known to its tool', () => {
  const rows = rowsOf(httpApiDocEn)
  expect(rowsOf(httpApiDocZh)).toEqual(rows)
  for (const [name, fields] of rows) {
    const known = functionCallRegistry.find(tool => tool.name === name)?.complete({})
    if (known) expect([name, Object.keys(known)]).toEqual([name, expect.arrayContaining(fields)])
  }
  expect(rows.length).toBeGreaterThan(20)
})
