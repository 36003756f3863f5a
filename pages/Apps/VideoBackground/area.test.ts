/*
 * Checks where a film is placed on its background, both in the form and for a task that a program
 * starts. The tests share one set of clips, which is removed at the end, while each form gets a
 * layout of its own.
 */
import '../../../test/mapi'
import { afterAll, expect, test } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { completeTask } from '../../../app/outside/completeTask'
import type { TaskRecord } from '../../../app/task/row'
import { openClips } from '../../../test/clips'
import { useFilmArea } from './area'
import { usualLayout } from './runner'

const { clip, remove } = openClips()
afterAll(remove)

/**
 * Nine tenths of 1920x1080, in the middle: (1920 - 1728) / 2 = 96 and (1080 - 972) / 2 = 54.
 */
const whole = { videoX: 96, videoY: 54, videoWidth: 1728, videoHeight: 972 }
/**
 * Half the width is made even, 274, so the left edge is 960 - 274 = 686 and the width 548.
 */
const upright = { videoX: 686, videoY: 54, videoWidth: 548, videoHeight: 972 }

function openForm() {
  // A copy, because arranging writes into the layout and `usualLayout` is shared.
  const layout = reactive({ ...usualLayout })
  const film = ref('')
  const { arranged, keep } = useFilmArea(layout, () => film.value)
  async function choose(name: string) {
    film.value = clip(name)
    // Lets the watcher run first; otherwise `arranged` would return the promise of the film
    // before.
    await nextTick()
    await arranged()
    return { ...layout }
  }
  return { layout, keep, choose }
}

test('each film that is chosen keeps its shape, until a user or a script has set its area', async () => {
  const { layout, choose } = openForm()
  expect(await choose('upright.mp4')).toMatchObject(upright)
  expect(await choose('old camera.mp4')).toMatchObject({ videoX: 96, videoY: 176, videoWidth: 1728, videoHeight: 728 })
  expect(await choose('broken.mp4')).toMatchObject(whole)
  layout.outputHeight = 1920
  expect(await choose('old camera.mp4')).toMatchObject({ videoX: 96, videoY: 596, videoWidth: 1728, videoHeight: 728 })
  layout.outputHeight = 1080
  // Not awaited on purpose: the film chosen last must win.
  void choose('plain.mp4')
  expect(await choose('upright.mp4')).toMatchObject(upright)
  // One value set by hand is enough to keep the other three from changing with the next film.
  layout.videoX = 0
  expect(await choose('plain.mp4')).toMatchObject({ ...upright, videoX: 0 })

  const script = openForm()
  script.keep({ imageMode: 'contain' })
  expect(await script.choose('upright.mp4')).toMatchObject(upright)
  // These values equal the present area, yet naming them must fix it for the next film.
  script.keep(upright)
  expect(await script.choose('plain.mp4')).toMatchObject(upright)
})

test('a program that says nothing of the area gets what the form would show', async () => {
  const row = { biz: 'VideoBackground', modelConfig: { video: clip('upright.mp4'), imageMode: 'contain' } }
  const { modelConfig } = await completeTask(row as unknown as TaskRecord)
  expect(modelConfig).toMatchObject({ ...usualLayout, ...upright, imageMode: 'contain' })
})
