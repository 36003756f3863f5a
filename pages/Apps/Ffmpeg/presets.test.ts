import '../../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { describeMedia, numbersOf, openClips } from '../../../test/clips'
import { runTask } from '../../../test/runner'
import { presets } from './presets'

const { clip, remove } = openClips()
afterAll(remove)

test('what is trimmed has a picture from its beginning to its end, and phones can play it', async () => {
  const loop = '-stream_loop 2 -i {input1} -c copy {output1:mp4}'.split(' ')
  const film = await runTask('Ffmpeg', { input1: clip('10 bit phone.mp4'), commands: loop })
  const { output1 } = await runTask('Ffmpeg', { input1: film.output1, commands: presets.trimVideo.commands })
  expect(describeMedia(output1)).toBe('h264 64x36 + aac, 10 s')
  expect(numbersOf(output1)).toHaveLength(250)
})

test('of a film with two sounds the first is taken out', async () => {
  const add = '-i {input1} -i {input2} -map 0 -map 1:a -c copy {output1:mp4}'.split(' ')
  const film = await runTask('Ffmpeg', { input1: clip('plain.mp4'), input2: clip('beats.mp4'), commands: add })
  const { output1 } = await runTask('Ffmpeg', { input1: film.output1, commands: presets.extractAudio.commands })
  expect(describeMedia(output1)).toBe('mp3, 2 s')
})
