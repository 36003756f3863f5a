import './fixture'
import { execFile } from 'node:child_process'
import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { test } from 'vitest'
import { appEnv } from '../env'
import { httpApi } from './server'
test('curl', async () => {
  await httpApi.start()
  const { port, token } = JSON.parse(readFileSync(join(appEnv.userData, 'cli-auth.json'), 'utf8'))
  const curl = async (path: string, body: object) =>
    console.error(
      path,
      (
        await promisify(execFile)('curl', [
          '-s',
          '-H',
          `Authorization: Bearer ${token}`,
          '-H',
          'Content-Type: application/json',
          '-d',
          JSON.stringify(body),
          `http://127.0.0.1:${port}/api/${path}`,
        ])
      ).stdout,
    )
  const name = readdirSync('examples').find(n => !n.includes('.'))!
  await curl('server/install', { path: join(process.cwd(), 'examples', name) })
  const id = JSON.parse(readFileSync(join(appEnv.dataRoot, 'storage/server.json'), 'utf8')).records[0].key
  await curl('server/list', {})
  await curl('model/info', { server: id })
  await curl('server/call', { server: id, function: 'soundTts', param: { text: '你好世界' } })
  await curl('server/remove', { server: id })
  await httpApi.stop()
})
