/*
 * Checks on real files where a JSON document is kept, who may read it, and what becomes of broken
 * content or a write cut short. An open document answers from memory, so the tests open the same
 * name again, or read the file, to see what reached the disk.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, statSync, watch, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { expect, test } from 'vitest'
import { ownFolders } from '../test/folders'
import { openDocument } from './document'

test('a document is kept for its user alone, and a copy in the user-data folder takes over', () => {
  const { userData, dataRoot } = ownFolders()
  const document = openDocument('storage/live.json')
  expect(document.get('config', { rooms: [1] })).toEqual({ rooms: [1] })
  const file = join(dataRoot, 'storage/live.json')
  const text = readFileSync(file, 'utf8')
  expect(text).toBe('{\n    "config": {\n        "rooms": [\n            1\n        ]\n    }\n}')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(statSync(join(dataRoot, 'storage')).mode & 0o777).toBe(0o700)

  mkdirSync(join(userData, 'storage'))
  const preferred = join(userData, 'storage/live.json')
  writeFileSync(preferred, '\uFEFF{"never":"read"}')
  expect(openDocument('storage/live.json').get('never')).toBe('read')
  // This document was read before the preferred copy appeared. It looks up the place anew for each
  // write but keeps its own content, so "never" is overwritten and the file in the data root stays
  // as it was.
  document.set('more', null)
  expect(JSON.parse(readFileSync(preferred, 'utf8'))).toEqual({ config: { rooms: [1] }, more: null })
  expect(readFileSync(file, 'utf8')).toBe(text)
  expect(openDocument('storage/live.json').get('more', 'fallback')).toBeNull()
})

// The first two fail to parse; the others are valid JSON but have no keys.
test.each(['{"half": ', '', '[1, 2]', '"text"'])('a file that holds %j reads as empty and is kept aside', broken => {
  const { dataRoot } = ownFolders()
  writeFileSync(join(dataRoot, 'config.json'), broken)
  const document = openDocument('config.json')
  expect(document.members()).toEqual({})
  expect(readFileSync(join(dataRoot, 'config.json'), 'utf8')).toBe(broken)

  document.set('lang', 'en-US')
  // The first change moved the broken file aside, so this one must not make a second copy.
  document.set('lang', 'zh-CN')
  expect(openDocument('config.json').members()).toEqual({ lang: 'zh-CN' })
  const kept = readdirSync(dataRoot).filter(name => name.startsWith('config.json.broken-'))
  expect(kept.map(name => readFileSync(join(dataRoot, name), 'utf8'))).toEqual([broken])
})

test('a host that is killed while it writes leaves a whole document', async () => {
  const { userData, dataRoot } = ownFolders()
  const program = join(userData, 'writer.ts')
  // The child process has its own `appEnv`, which is filled here. Its loop ends by itself once the
  // test process is gone.
  writeFileSync(
    program,
    `import { openDocument } from ${JSON.stringify(resolve('host/document'))}
    import { appEnv } from ${JSON.stringify(resolve('host/env'))}
    Object.assign(appEnv, ${JSON.stringify({ userData, dataRoot })})
    const document = openDocument('config.json')
    while (process.ppid === ${process.pid}) {
      document.write({ text: 'x'.repeat(20_000_000) })
      process.send('written')
    }`,
  )
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: program, outDir: userData, emptyOutDir: false, rollupOptions: { output: { format: 'cjs' } } },
    ssr: { noExternal: true },
  })
  for (let round = 0; round < 5; round++) {
    const writer = fork(join(userData, 'writer.cjs'))
    await once(writer, 'message')
    const folder = watch(dataRoot)
    // The first message proves that a whole document exists; a change after it means that the next
    // write is under way. The 20 million characters make it last long enough for the kill to land
    // inside.
    await once(folder, 'change')
    writer.kill('SIGKILL')
    folder.close()
    await once(writer, 'exit')
    expect(JSON.parse(readFileSync(join(dataRoot, 'config.json'), 'utf8')).text).toHaveLength(20_000_000)
  }
})
