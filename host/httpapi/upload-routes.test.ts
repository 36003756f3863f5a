import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ask } from '../channels'
import { db } from '../db'
import { appEnv } from '../env'
import { address, headers, post } from './client.fixture'

const temp = () => join(appEnv.dataRoot, 'temp')
const uploads = () => join(temp(), 'uploads')

function form(field: string, content: string, name: string) {
  const body = new FormData()
  body.append(field, new File([content], name, { type: 'video/mp4' }))
  return body
}

test('an uploaded file is kept under a name of its own, and its path is answered', async () => {
  const { path, ...facts } = await post('upload', form('file', 'film', '../影片.mp4'))
  expect(facts).toEqual({ name: '影片.mp4', size: 4, mime: 'video/mp4' })
  expect(path).toMatch(new RegExp(`^${uploads()}/\\d{13}_[0-9a-f]{12}\\.mp4$`))
  expect(readFileSync(path, 'utf8')).toBe('film')
  const odd = await post('upload', form('file', 'film', `a.${'x'.repeat(300)}`))
  expect(odd.path).toMatch(/_[0-9a-f]{12}\.x{20}$/)
})

const hello = Buffer.from('hello').toString('base64')
const generated = (ending: string) => expect.stringMatching(new RegExp(`^\\d{13}_[0-9a-f]{12}\\.${ending}$`))

test.each([
  [{ fileBase64: `data:image/png;base64,${hello}` }, generated('png'), 'image/png'],
  [{ fileBase64: `data:audio/x-foo;base64,${hello}` }, generated('bin'), 'audio/x-foo'],
  [{ fileBase64: `data:video/webm;codecs=vp8,opus;base64,${hello}` }, generated('webm'), 'video/webm'],
  [{ fileBase64: 'data:text/plain,hello' }, generated('txt'), 'text/plain'],
  [{ fileBase64: hello, name: 'a/..' }, generated('bin'), 'application/octet-stream'],
  [{ fileBase64: hello, name: '../../database.db' }, 'database.db', 'application/octet-stream'],
  [{ fileBase64: hello, name: '..\\..\\note.txt' }, 'note.txt', 'application/octet-stream'],
  [{ fileBase64: hello, name: 'a\0b.txt' }, 'a_b.txt', 'application/octet-stream'],
  [{ fileBase64: hello, name: `${'影'.repeat(100)}.mp3` }, generated('mp3'), 'application/octet-stream'],
])('%o is kept in the folder of uploads', async (body, name, mime) => {
  const answer = await post('upload', body)
  expect(answer).toEqual({ path: `${uploads()}/${answer.name}`, name, size: 5, mime })
  expect(readFileSync(answer.path, 'utf8')).toBe('hello')
})

test('a result of another machine that was uploaded under its own name outlasts the task that is given it', async () => {
  const { path } = await post('upload', { fileBase64: hello, name: `1200_03_${'a'.repeat(32)}.png` })
  const task = db.insert('INSERT INTO data_task (modelConfig) VALUES (?)', [path])
  await ask('db:delete', 'DELETE FROM data_task WHERE id = ?', [task])
  expect(existsSync(path)).toBe(true)
})

test('a request without a whole file is refused and leaves nothing', async () => {
  const before = readdirSync(uploads())
  expect(await post('upload')).toBe('400 Missing file (multipart) or fileBase64 (JSON)')
  expect(await post('upload', { fileBase64: 'data:image/png;base64,@' })).toBe('400 fileBase64 is no valid data URL')
  expect(await post('upload', { fileBase64: '/tmp/film.mp4' })).toBe('400 fileBase64 is no Base64')
  expect(await post('upload', form('film', 'film', 'a.mp4'))).toBe('400 Unexpected file field')

  const type = { 'Content-Type': 'multipart/form-data; boundary=x' }
  const start = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.mp4"\r\n\r\n'
  const cut = await fetch(address('upload'), { method: 'POST', headers: { ...headers, ...type }, body: `${start}film` })
  expect([cut.status, await cut.json()]).toEqual([400, { code: -1, msg: 'Unexpected end of form' }])

  const broken = request(address('upload'), { method: 'POST', headers: { ...headers, ...type } })
  broken.on('error', () => {})
  broken.write(start + 'x'.repeat(1_000_000))
  const parts = () => readdirSync(temp()).filter(name => statSync(join(temp(), name)).isFile())
  await expect.poll(parts).toHaveLength(1)
  broken.destroy()
  await expect.poll(parts).toEqual([])
  expect(readdirSync(uploads())).toEqual(before)
  expect(existsSync(join(appEnv.dataRoot, 'database.db'))).toBe(true)
})
