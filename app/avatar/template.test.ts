import '../../test/mapi'
import { existsSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { describeMedia, openClips } from '../../test/clips'
import { translate } from '../lang'
import { VideoTemplateService as templates } from './template'

const { clip, remove } = openClips()
afterAll(remove)

test('a template holds the clip that was made of the video, and goes with it, or without it when that has gone', async () => {
  const ids = [await templates.add('one', clip('upright.mp4')), await templates.add('two', clip('odd.avi'))]
  const [two, one] = await templates.list()
  expect([one.id, two.id]).toEqual(ids)
  expect(one.info).toEqual({ duration: 2, width: 180, height: 320, fps: 25 })
  expect([one, two].map(({ video }) => describeMedia(video))).toEqual([
    'h264 180x320 + aac, 2 s',
    'h264 322x182 + aac, 2 s',
  ])
  await $mapi.file.deletes(two.video)
  for (const template of [one, two]) await templates.delete(template)
  await expect.poll(() => existsSync(one.video)).toBe(false)
  await expect(templates.add('photo', clip('blue.png'))).rejects.toThrow(translate('error.onePicture'))
  expect(await templates.count()).toBe(0)
})
