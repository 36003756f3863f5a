/** Walks the road from a text to a voice in the real application. */
import { copyFileSync, cpSync, existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApplication, type Application } from './application'
import { describeMedia, openClips } from './clips'
import patientConfig from './packages/patient/config.json'
import { readTask } from './tasks'

declare const __test: typeof import('../app/lib/testActions').TestActions
declare const __debug: { getServerRecords(): { name: string }[] }

const { clip, remove } = openClips()
let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({ config: { lang: 'en-US' } })
  page = await application.page('index')
  await application.post('server/install', { path: resolve('test/packages/parrot') })
  await page.getByRole('link', { name: 'Digital Human', exact: true }).click()
})
afterAll(async () => {
  await application?.stop()
  remove()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const openTab = (name: string) => page.locator(`[data-section="${name}"]`).click()
const read = (id: number) => readTask(page, id)

const isSound = (name: string | Buffer) => String(name).endsWith('.wav')

async function choose(select: string, option: string) {
  await page.getByRole('combobox', { name: select }).press('Enter')
  await page.getByRole('option', { name: option }).click()
}

async function chooseFile(path: string) {
  await page.evaluate(path => void ($mapi.file.openFile = async () => path as any), path)
  await button('Select Voice File').click()
}

test('texts wait until a voice is cloned from a file, and are spoken in their order with what was kept of it', async () => {
  const texts = Array.from({ length: 12 }, (_, index) => `Text ${index + 1}`)
  await button('Batch Text Synthesis').click()
  await button('Batch Paste').click()
  await page.getByPlaceholder('Batch paste').fill(texts.join('\n\n'))
  await button('Confirm').click()
  await button('Submit Synthesis').click()
  await page.getByText('Please select a voice').waitFor()
  await button('Close this dialog').click()

  await openTab('voice')
  await button('Add Voice').click()
  await page.getByRole('radio', { name: 'Voice Clone' }).check({ force: true })
  await page.getByPlaceholder('Enter voice name').fill('Polly')
  await choose('Select Model', 'Parrot')
  await page.evaluate(() => {
    // An hour of sound would take gigabytes of the page's memory.
    BaseAudioContext.prototype.decodeAudioData = () => Promise.reject(new Error('Decoded by the page'))
  })
  copyFileSync(clip('broken.mp4'), join(application.userData, 'broken.mp3'))
  await chooseFile(join(application.userData, 'broken.mp3'))
  await page.getByText('No sound can be read from this file').waitFor()
  await chooseFile(clip('voice.wav'))
  await button('Play').click()
  await page.locator('.strip canvas').first().waitFor()
  await button('Crop Audio').dblclick()
  await page.waitForTimeout(500) // A quicker click would belong to these.
  await page.locator('[aria-label="Confirm Crop"][aria-busy=false]').click()
  await page.getByPlaceholder('Enter the text of the recording').fill('Hello')
  const sounds = () => readdirSync(join(application.userData, 'data/hub'), { recursive: true }).filter(isSound).length
  for (const made of [2, 3]) {
    await button('Preview').click()
    await expect.poll(sounds).toBe(made)
  }
  await button('Save').click()
  await page.locator('[data-voice]').getByText('00:08').waitFor()
  // The recording, and what was heard last.
  await expect.poll(sounds).toBe(2)

  await openTab('soundGenerate')
  await choose('Select Voice', 'Polly')
  await button('Batch Text Synthesis').click()
  const waiting = await page.evaluateHandle(() => {
    const { setItem } = Storage.prototype
    const counts: number[] = []
    Storage.prototype.setItem = function (key, value) {
      if (key === 'SoundGenerateCreate.batch') counts.push(JSON.parse(value).length)
      setItem.call(this, key, value)
    }
    return counts
  })
  await button('Submit Synthesis').click()
  await page.locator(`[data-task="${texts.length}"]`).getByText('Success').waitFor()
  // What has become a task must not wait any more when the page crashes.
  expect(await waiting.jsonValue()).toEqual(texts.map((_, index) => index).reverse())
  const tasks = await Promise.all(texts.map((_, index) => read(index + 1)))
  expect(tasks.map(({ modelConfig }) => modelConfig.text)).toEqual(texts)
  expect(tasks.map(({ endTime }) => endTime)).toEqual(tasks.map(({ endTime }) => endTime).sort())
  expect(describeMedia(tasks[0].result.url)).toBe('pcm_s16le, 8 s')

  // Who saves a new recording need not stop it first.
  await openTab('voice')
  await page.evaluate(async () => {
    const context = new AudioContext()
    // On a busy machine it begins late, and a recording without any sound cannot be saved.
    await context.resume()
    const sound = context.createMediaStreamDestination()
    const tone = new OscillatorNode(context)
    tone.connect(sound)
    tone.start()
    const microphone = { kind: 'audioinput', deviceId: 'one', label: 'One' } as MediaDeviceInfo
    Object.assign(navigator.mediaDevices, {
      getUserMedia: async () => sound.stream.clone(),
      enumerateDevices: async () => [microphone],
    })
  })
  await button('Edit').last().click()
  for (let click = 0; click < 2; click++) await button('Record Audio').click()
  await page.getByRole('dialog').getByText('00:01', { exact: true }).waitFor()
  await button('Save').click()
  await page.locator('[data-voice]').getByText('00:08').waitFor({ state: 'detached' })

  await page.evaluate(() => {
    const { writeStream, temp } = $mapi.file
    $mapi.file.writeStream = async () => {
      $mapi.file.writeStream = writeStream
      throw new Error('ENOSPC: no space left on device, write')
    }
    $mapi.file.temp = async (...name) => {
      await new Promise(resolve => setTimeout(resolve, 1000))
      return temp(...name)
    }
  })
  await button('Edit').last().click()
  for (const name of ['Record Audio', 'Record Audio', 'Stop Recording']) await button(name).click()
  await page.getByText('The disk is full').waitFor()

  // Nor wait until a part is cut out, before the next voice.
  await chooseFile(clip('voice.wav'))
  await button('Crop Audio').click()
  await page.locator('[aria-label="Confirm Crop"][aria-busy=false]').click()
  for (const name of ['Save', 'Cancel', 'Add']) await button(name).click()
  await page.locator('[data-voice]').getByText('00:08').waitFor()
  await button('Cancel').click()

  // The tasks may be tried again, so the recording stays.
  await button('Delete').click()
  await button('Confirm').click()
  await page.getByText('No voice yet, please add one first').waitFor()
  expect(existsSync(tasks[0].modelConfig.promptUrl)).toBe(true)
})

test('a recording that was deleted from the library can be saved again while it is still heard', async () => {
  await openTab('voice')
  await button('Add Voice').click()
  await choose('Select Model', 'Parrot')
  await page.getByText('Please select timbre').click()
  const [list, editor] = ['Timbre Manage', 'Add Voice'].map(name => page.getByRole('dialog', { name }).last())
  for (const name of ['First', 'Second']) {
    await list.getByRole('button', { name: 'Add', exact: true }).click()
    await editor.getByRole('textbox').first().fill(name)
    await editor.getByRole('textbox').last().fill('Hello')
    if (name === 'First') await chooseFile(clip('voice.wav'))
    await editor.getByRole('button', { name: 'Save' }).click()
    await list.getByText(name).waitFor()
    if (name === 'Second') break
    await list.getByRole('button', { name: 'Delete' }).click()
    await button('Confirm').click()
    await list.getByText('No records available').waitFor()
  }
  await list.getByText('00:10').waitFor()
  await list.getByRole('button', { name: 'Close this dialog' }).click()
  await button('Cancel').click()
})

test('what an outside program has spoken is seen while it runs, and the next text waits for its turn', async () => {
  const patient = join(application.userData, 'patient')
  cpSync('test/packages/patient', patient, { recursive: true })
  writeFileSync(join(patient, 'config.json'), JSON.stringify({ ...patientConfig, name: 'patient', version: '1' }))
  await application.post('server/install', { path: patient })
  await openTab('soundGenerate')
  const speak = async (text: string) => {
    const task = { server: 'patient', function: 'soundTts', param: { text } }
    return page.locator(`[data-task="${(await application.post('server/call', task)).taskId}"]`)
  }
  const [first, second] = [await speak('one'), await speak('two')]
  await first.getByText('Running').waitFor()
  await second.getByText('Queuing').waitFor()
  writeFileSync(join(patient, 'go'), '')
  for (const card of [first, second]) await card.getByText('Success').waitFor()
})

test('a voice that is saved faster than its model tells its fields has what the model proposes', async () => {
  await application.post('server/install', { path: resolve('examples/espeak') })
  await openTab('voice')
  await page.waitForFunction(() => __test.listActions().includes('SoundVoice.add.submit'))
  await page.waitForFunction(() => __debug.getServerRecords().some(({ name }) => name === 'espeak'))
  const { param } = await page.evaluate(async () => {
    await __test.callAction('SoundVoice.add.show')
    await __test.callAction('SoundVoice.add.fill', { title: 'Andy', serverKey: 'espeak|1.0.0' })
    await __test.callAction('SoundVoice.add.submit')
    const row = await $mapi.db.first("SELECT content FROM data_storage WHERE title = 'Andy'")
    return JSON.parse(row!.content)
  })
  expect(param).toMatchObject({ speaker: 'Andy', speed: 1 })
})

test('a button leads to the tab that the address names, also after the user has gone to another one', async () => {
  await page.evaluate(() => __test.navigateTo('/video?tab=voice'))
  await openTab('soundGenerate')
  expect(await page.evaluate(() => location.hash)).toBe('#/video?tab=voice')
  await button('Timbre Manage').click()
  await page.locator('[data-voice]').first().waitFor()
})
