/*
 * Drives the file requests through `$mapi` with a faked desktop dialog, and checks which folder
 * each dialog is told to begin in.
 */
import { dataRoot } from '../test/mapi'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Desktop, OpenDialogOption } from '../shell/types'
import './app'
import { setDesktop } from './desktop'

test('a dialog begins in the home folder, the next one of its kind where that has ended', async () => {
  const begun: unknown[] = []
  const dialog = async ({ kind, defaultPath }: OpenDialogOption) => {
    begun.push(defaultPath)
    return [kind === 'folder' ? dataRoot : join(dataRoot, 'a.wav')]
  }
  setDesktop({ dialog } as Partial<Desktop> as Desktop)
  for (let round = 0; round < 2; round++) {
    await $mapi.file.openDirectory()
    await $mapi.file.openFile()
    await $mapi.file.openSave({ defaultPath: 'b.wav' })
  }
  // Round one gives home, home and home/b.wav; round two gives the same three under `dataRoot`,
  // which the faked choices left behind.
  expect(begun).toEqual([homedir(), dataRoot].flatMap(folder => [folder, folder, join(folder, 'b.wav')]))
})
