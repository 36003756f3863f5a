import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { jsonStringifyLogData, logLine } from '../service/log'
import { ownFolders } from '../test/folders'
import { log } from './log'

afterEach(() => void vi.useRealTimers())
const setTime = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) })

test.each([
  [0, ''],
  [false, ''],
  ['', ''],
  [null, ''],
  [true, ' - true'],
  ['two\nlines', ' - two\nlines'],
  [{ a: [1, null] }, ' - {"a":[1,null]}'],
  [
    { 'Api-Token': 'x', deep: [{ API_KEY: 'x', accessKeySecret: 'x' }] },
    ' - {"Api-Token":"***","deep":[{"API_KEY":"***","accessKeySecret":"***"}]}',
  ],
  [{ body: '{"model":"a","apiKey" : "x\\"y"}' }, ' - {"body":"{\\"model\\":\\"a\\",\\"apiKey\\" : \\"***\\"}"}'],
  ['{"authorization":"Bearer x"}', ' - {"authorization":"***"}'],
  [{ token: '', tokens: 5 }, ' - {"token":"","tokens":5}'],
])('the data %j is written as "%s"', (data, written) => {
  setTime('2026-03-04 05:06:07')
  expect(logLine('INFO', 'Label', data)).toBe(`2026-03-04 05:06:07 - INFO - Label${written}`)
})

test('embedded files are cut, other long texts are not, and a loop does not fail the caller', () => {
  const base64 = 'QUJD'.repeat(60)
  const prose = 'a b '.repeat(60)
  const picture = `data:image/svg+xml,${prose}`
  expect(JSON.parse(jsonStringifyLogData([base64, base64.slice(0, 200), prose, picture]))).toEqual([
    `${base64.slice(0, 100)}...(length=240)`,
    base64.slice(0, 200),
    prose,
    `${picture.slice(0, 100)}...(length=${picture.length})`,
  ])
  const loop: Record<string, unknown> = {}
  loop.loop = loop
  expect(jsonStringifyLogData(loop)).toContain('circular')
})

test('each day has its file, and files two weeks away are removed', () => {
  ownFolders()
  mkdirSync(log.root())
  const gone = ['log_20260301.log', 'server_1.0_20260228_123.log', 'log_20260401.log']
  const kept = ['log_20260302.log', 'notes.log', 'server_20250101_20260314_123.log']
  for (const name of [...gone, ...kept]) writeFileSync(join(log.root(), name), '')

  setTime('2026-03-14 23:59:59')
  log.info('late')
  log.appError('queue', 'stuck', { url: `data:${'x'.repeat(300)}` })
  expect(existsSync(join(log.root(), gone[0]))).toBe(true)
  setTime('2026-03-15 10:00:00')
  log.error('early')

  expect(readdirSync(log.root()).sort()).toEqual(
    [...kept, 'log_20260314.log', 'log_20260315.log', 'queue_20260314.log'].sort(),
  )
  expect(readFileSync(join(log.root(), 'log_20260315.log'), 'utf8')).toBe('2026-03-15 10:00:00 - ERROR - early\n')
  expect(readFileSync(log.appPath('queue'), 'utf8')).toContain('x'.repeat(300))

  rmSync(log.root(), { recursive: true })
  log.info('after a clean-up')
  log.appInfo('../out', 'Label')
  expect(readdirSync(log.root()).sort()).toEqual(['.._out_20260315.log', 'log_20260315.log'])
})

test('the lines of a time range are collected with their further lines', async () => {
  ownFolders()
  for (const time of ['2026-05-01 08:00:00', '2026-05-02 07:59:59', '2026-05-02 08:00:00', '2026-05-03 08:00:00']) {
    setTime(time)
    log.info(time.slice(8, 16), time === '2026-05-02 08:00:00' && 'first\n2 - second')
  }
  writeFileSync(join(log.root(), 'server_1.0_20260502.log'), '')
  expect(await log.collect()).toEqual({
    startTime: '2026-05-02 08:00:00',
    endTime: '2026-05-03 08:00:00',
    logs: '2026-05-02 08:00:00 - INFO - 02 08:00 - first\n2 - second\n2026-05-03 08:00:00 - INFO - 03 08:00',
  })
})
