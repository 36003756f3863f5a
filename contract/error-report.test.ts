/*
 * Runs the reporter on a fake clock with a stubbed site and fetch, then decodes the address it
 * requested.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

test('failures of a short time go to the site in one request', async () => {
  vi.useFakeTimers({ now: 5000 })
  vi.stubEnv('VELMORA_SITE', 'https://site.invalid')
  const fetched = vi.fn(async (_address: string) => new Response())
  vi.stubGlobal('fetch', fetched)
  // Imported only after the stubs: the site address and the run id, which begins with the clock's
  // 5000, are fixed when the modules load.
  const { createErrorReporter } = await import('./error-report')
  const report = createErrorReporter({ path: '/main', device: 'd', buildId: () => 'b' })
  report({ msg: 'läuft nicht' })
  vi.advanceTimersByTime(2000)
  report({ msg: 'two', stack: 'at' })
  // The first report set the 3000 ms timer at 5000 and the second set none, so both leave at 8000.
  vi.advanceTimersByTime(1000)

  expect(fetched).toHaveBeenCalledTimes(1)
  const address = new URL(fetched.mock.calls[0][0])
  expect(address.href).toMatch(/^https:\/\/site\.invalid\/grow\/load\.gif\?app=velmora&data=/)
  // The "ä" comes back intact only because the reporter encodes to UTF-8 bytes before base64.
  const events = Buffer.from(address.searchParams.get('data')!, 'base64').toString()
  const event = (ts: number, props: string) =>
    `{"et":"error","path":"/main","did":"d","sid":SID,"ts":${ts},"type":"app-2.5.0","bid":"b","props":${props}}`
  expect(events.replace(/"5000-[a-z\d]{6}"/g, 'SID')).toBe(
    `[${event(5000, '{"msg":"läuft nicht"}')},${event(7000, '{"msg":"two","stack":"at"}')}]`,
  )
})
