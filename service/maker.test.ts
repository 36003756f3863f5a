import { afterEach, expect, test } from 'vitest'
import { startSite } from '../test/site'
import { AppConfig } from '../contract/config'
import { maker } from './maker'

const site = await startSite()
afterEach(() => void (AppConfig.updaterUrl = AppConfig.statisticsUrl = ''))

test('the newest version is answered as the site tells it, a failure as one', async () => {
  AppConfig.updaterUrl = `${site.url}/updater`
  site.answers['/updater'] = (_body, _request, response) => {
    response.statusCode = 500
    return { code: 7, data: { version: '9.0.0' } }
  }
  expect(await maker.checkForUpdate()).toMatchObject({ code: 7, data: { version: '9.0.0' } })
  const platform = { name: expect.any(String), version: expect.any(String), arch: expect.any(String) }
  expect(site.asked).toEqual([['/updater', { version: AppConfig.version, uuid: expect.any(String), platform }]])

  const failure = { code: -1, msg: expect.stringMatching(/^Failed to check update : ./) }
  site.answers['/updater'] = () => '<html>'
  expect(await maker.checkForUpdate()).toEqual(failure)
  AppConfig.updaterUrl = ''
  expect(await maker.checkForUpdate()).toEqual(failure)
})

test('events that follow one another go in one request; without a site none goes', async () => {
  await maker.tick('lost', 0)
  AppConfig.statisticsUrl = `${site.url}/collect`
  const sent = new Promise<any>(resolve => (site.answers['/collect'] = (body, request) => resolve([body, request])))
  for (const name of ['a', 'b', 'c']) await maker.tick(name, { name })
  const [{ data, platform, AppManagerUserAgent }, { headers }] = await sent
  expect(data).toEqual(['a', 'b', 'c'].map(name => ({ name, data: { name } })))
  expect(platform.mem.total).toBeGreaterThan(platform.mem.free)
  expect(headers['user-agent']).toBe(AppManagerUserAgent)
  site.stop()
})
