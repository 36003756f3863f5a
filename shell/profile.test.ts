import { mkdtempSync, readdirSync, rmSync, symlinkSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dropForeignLock } from './profile'

test.each([
  ['another-computer-12', []],
  [`${hostname()}-12`, ['SingletonLock']],
])('after the lock of %s there is left: %j', (holder, left) => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-profile-'))
  symlinkSync(holder, join(folder, 'SingletonLock'))
  dropForeignLock(folder)
  expect(readdirSync(folder)).toEqual(left)
  rmSync(folder, { recursive: true })
})
