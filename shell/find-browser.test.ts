import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { findBrowser } from './find-browser.mjs'

const snap = '#!/bin/sh\nexec /snap/bin/chromium "$@"\n'

test.each([
  ['any other goes before a snap', { chromium: snap, 'google-chrome': '' }, undefined, 'google-chrome'],
  ['a snap alone is none', { chromium: snap }, undefined, undefined],
  ['a folder is none', { 'chromium/notes': '', 'google-chrome': '' }, undefined, 'google-chrome'],
  ['a named folder is none', { 'chromium/notes': '' }, 'chromium', undefined],
  ['the one that is named is taken as it is', { chromium: snap, 'google-chrome': '' }, 'chromium', 'chromium'],
  ['one that is named and missing is not replaced', { 'google-chrome': '' }, 'chromium', undefined],
])('%s', (_, programs, named, found) => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-browser-'))
  for (const [name, text] of Object.entries(programs)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text, { mode: 0o755 })
  }
  const { path, missing } = findBrowser({ PATH: folder, VELMORA_CHROMIUM: named && join(folder, named) })
  expect(path).toBe(found && join(folder, found))
  if (!found) expect(missing).toContain('VELMORA_CHROMIUM')
})
