import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { bringHome, dropForeignLock } from './profile'

test.each([
  ['another computer', [], 'another-computer-12'],
  ['the browser whose folder was copied', [], `${hostname()}-${process.pid}`],
  ['a browser that has ended', ['SingletonLock'], `${hostname()}-4194305`],
])('after the lock of %s there is left: %j', (_, left, holder) => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-profile-'))
  symlinkSync(holder, join(folder, 'SingletonLock'))
  dropForeignLock(folder)
  expect(readdirSync(folder)).toEqual(left)
  rmSync(folder, { recursive: true })
})

const ofWeb = '_text/html,'
const ours = '_/home/anna/velmora/dist/splash'
test.each([
  ['stood in the profile for live rooms', ['room'], ours, 'room'],
  ['stood there until they were killed', [], ours, 'room'],
  ['stood in their own', ['Default', 'room'], ours, 'Default'],
  ['were killed in their own', [], ofWeb, 'Default'],
])('our pages keep what they had before the update when they %s', (_, active, window, expected) => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-profile-'))
  const kept = (profile: string) => join(folder, profile, 'Local Storage')
  for (const profile of ['Default', 'room']) {
    mkdirSync(kept(profile), { recursive: true })
    writeFileSync(join(kept(profile), 'drafts'), profile)
  }
  writeFileSync(join(folder, 'room', 'Preferences'), `{"browser":{"app_window_placement":{"${window}":{"html":{}}}}}`)
  const state = { profile: { last_active_profiles: active, last_used: 'room' } }
  writeFileSync(join(folder, 'Local State'), JSON.stringify(state))
  bringHome(folder)
  const drafts = join(kept('Default'), 'drafts')
  expect(readFileSync(drafts, 'utf8')).toBe(expected)

  // The browser may be killed before it has noted where our pages are now.
  writeFileSync(drafts, 'newer')
  bringHome(folder)
  expect(readFileSync(drafts, 'utf8')).toBe('newer')
  rmSync(folder, { recursive: true })
})
