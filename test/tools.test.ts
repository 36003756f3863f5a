/** Walks through the Tool page in the real application. */
import { spawnSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, until, type Application } from './application'
import { toolCases, withClips } from './cases'
import { describeMedia, openClips } from './clips'
import { answerTask, endedTask, readTask, submitTask } from './tasks'

const { clip, remove } = openClips()
const userData = mkdtempSync(join(tmpdir(), 'velmora-'))
let application: Application
let page: Page

async function start(config?: object) {
  application = await startApplication({ userData, config })
  page = await application.page('index')
}

beforeAll(async () => {
  await start({ lang: 'en-US' })
})
afterAll(async () => {
  await application?.stop()
  remove()
})

const submit = (tool: string, given: object) => submitTask(page, tool, given)
const card = (id: number) => page.locator(`[data-task="${id}"]`)
const read = (id: number) => readTask(page, id)

async function succeeded(id: number) {
  const { status, statusMsg } = await endedTask(page, id)
  if (status === 'fail') throw new Error(`The task has failed: ${statusMsg}`)
}

test.each(toolCases)('$biz makes its file, which its card plays', async ({ biz, cases: [[ask, made, answer]] }) => {
  const id = await submit(biz, withClips(ask, clip))
  if (answer) await answerTask(page, id, answer)
  await succeeded(id)
  await card(id).getByText('Success').waitFor()
  const { url, output1 = url } = (await read(id)).result
  expect(output1).toContain('/hub/')
  expect(describeMedia(output1)).toBe(made)
  const player = card(id).locator('video, audio')
  expect(await player.getAttribute('src')).toBe(`file://${output1}`)
  if (await card(id).locator('video').count()) await card(id).locator('video[poster]').waitFor()
})

test('a film that the browser cannot decode stays as it is; its card shows a picture and the length, and plays a copy', async () => {
  const phone = clip('new phone.mp4')
  const id = await submit('VideoMerge', { videos: [phone, phone] })
  await succeeded(id)
  expect(describeMedia((await read(id)).result.url)).toBe('hevc (Main 10) 64x36 + aac, 16 s')
  await card(id).locator('video[poster]').waitFor()
  const play = card(id).getByRole('button', { name: 'Play' })
  expect(await play.textContent()).toBe('00:15')
  await play.click()
  const video = card(id).locator('video')
  await until('the copy to play', () =>
    video.evaluate((video: HTMLVideoElement) => video.videoWidth * video.currentTime),
  )
})

test('a wrong value is told before a missing file, and nothing is submitted; a chosen file outlasts a look elsewhere', async () => {
  expect(await submit('VideoSpeed', { paramValues: { speed: 0 } })).toBeUndefined()
  await page.getByText('Please set a valid playback speed').waitFor()
  expect(await submit('VideoSpeed', { paramValues: { speed: 0.05 } })).toBeUndefined()
  await page.getByText('Please select a video file').waitFor()

  await submit('VideoSpeed', { video: '/chosen.mp4', paramValues: { speed: 0 } })
  await page.getByRole('button', { name: 'Audio Normalization' }).click()
  await page.getByRole('button', { name: 'Global Speed Change' }).click()
  await page.getByText('chosen.mp4').waitFor()
  expect(await page.getByRole('spinbutton').inputValue()).toBe('1.00')
})

test('a chosen picture is shown before it is given to a model', async () => {
  expect(await submit('ImageToImage', { image: clip('blue.png') })).toBeUndefined()
  await page.locator('img[src$="blue.png"]').waitFor()
})

test('a value that means nothing beside the others is not given to the task', async () => {
  const files = { video: '/a.mp4', image: '/a.png' }
  const { modelConfig } = await read(await submit('VideoMergeImage', files))
  expect(modelConfig).toEqual({ ...files, position: 'start', duration: 3, animation: 'none' })
})

test('a size is read with a comma, too, and takes its last value again when it is emptied; one that a program gives is kept to be refused', async () => {
  expect(await submit('VideoSizeConvert', { video: '/a.mp4', paramValues: { targetWidth: 0 } })).toBeUndefined()
  const width = page.getByRole('spinbutton').first()
  const kept: string[] = []
  for (const typed of ['700', '', '99999', '1,280', '1,5']) {
    await width.fill('')
    await width.pressSequentially(typed)
    await width.press('Tab')
    kept.push(await width.inputValue())
  }
  expect(kept).toEqual(['700', '700', '4096', '1280', '1.5'])
  // An input method writes it anew with each key.
  await width.fill('')
  const keyboard = await page.context().newCDPSession(page)
  for (const text of ['1', '1,', '1,280'])
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await keyboard.send('Input.insertText', { text: '1,280' })
  expect(await width.inputValue()).toBe('1280')
})

test('every form fits a Full HD screen at 200 %', async () => {
  await page.setViewportSize({ width: 960, height: 540 })
  await page.getByRole('link', { name: 'Tools', exact: true }).click()
  await page.locator('[data-section]').first().waitFor()
  const tooWide = []
  for (const tool of await page.locator('[data-section]').all()) {
    await tool.click()
    await page.getByRole('button', { name: /^(Submit Task|Start Recognition)$/ }).waitFor()
    const room = await page.locator('main').evaluate(main => main.clientWidth - main.scrollWidth)
    if (room < 0) tooWide.push([await tool.innerText(), room])
  }
  expect(tooWide).toEqual([])
  await page.setViewportSize({ width: 1200, height: 700 })
})

/** Takes as long as its video, so that something can happen meanwhile. */
const slow = (name: 'plain.mp4' | 'long.mp4', ...option: string[]) => ({
  input1: clip(name),
  commands: ['-re', '-i', '{input1}', ...option, '-c:v', 'libx265', '{output1:mp4}'],
})

const findFfmpeg = () => Number(spawnSync('pgrep', ['-f', `ffmpeg .*${userData}`], { encoding: 'utf8' }).stdout)

test('a cancelled task ends ffmpeg; one whose ffmpeg is killed says so, and can be tried again', async () => {
  const cancelled = await submit('Ffmpeg', slow('long.mp4', '-vf', 'tpad=stop=-1'))
  await card(cancelled).getByText('%').waitFor()
  await card(cancelled).getByRole('button', { name: 'Cancel Task' }).click()
  await until('the end of ffmpeg', () => !findFfmpeg()) // by itself it would never end
  await card(cancelled).getByText('Failed').waitFor()

  const killed = await submit('Ffmpeg', slow('plain.mp4'))
  process.kill(await until('ffmpeg', findFfmpeg), 'SIGKILL')
  await card(killed).getByText('Failed').click()
  await page.getByText('FFmpeg was ended before it had finished').waitFor()
  await card(killed).getByRole('button', { name: 'Retry Task' }).click()
  await card(killed).getByText('Failed').waitFor({ state: 'hidden' })
  await succeeded(killed)
  expect(describeMedia((await read(killed)).result.output1)).toBe('hevc 320x180 + aac, 2 s')
})

test('only ticked tasks that have ended are counted before they are deleted, and deleted', async () => {
  const ended = await submit('Ffmpeg', { input1: clip('plain.mp4'), commands: ['-i', '{input1}', '{output1:mp3}'] })
  await succeeded(ended)
  const working = await submit('Ffmpeg', slow('long.mp4'))
  for (const id of [ended, working]) await card(id).locator('.el-checkbox').click()
  await page.locator('.lister-top').getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Delete 1 records?').waitFor()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await card(ended).waitFor({ state: 'detached' })
  await card(working).getByRole('button', { name: 'Cancel Task' }).click()
})

test('a task that is cut off with the whole application is finished by the next one', async () => {
  const id = await submit('Ffmpeg', slow('plain.mp4'))
  await until('ffmpeg', findFfmpeg)
  await application.kill()
  await start()
  await succeeded(id)
  expect(describeMedia((await read(id)).result.output1)).toBe('hevc 320x180 + aac, 2 s')
})
