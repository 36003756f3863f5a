/** For tests: the account pages of the maker's site, and what the cloud tells of the account. */
import type { Answer, startSite } from './site'

const page = (body: string) => `<!doctype html><title>Account</title><body>${body}</body>`

const signIn = page(`
  <h1>Sign in</h1>
  <label>Name <input></label>
  <select><option>English<option>中文</select>
  <button onclick="__page.ipcSendToHost('SignedIn', { apiToken: 'secret' }); location = '/app_manager/user?in'">Sign in</button>
  <p><a href="/login"><b>Another way</b></a> <a href="https://other.example/help">Help</a></p>
  <script>
    window.__appManagerUserReady = param => document.body.append('Wanted: ' + param.page)
  </script>`)

const home = page(`
  <h1>Hello Ada</h1>
  <button onclick="__page.ipcSendToHost('Pay', { order: 'o1' })">Top up</button>
  <a href="/logout">Sign out</a>`)

export function addAccount({ answers }: Awaited<ReturnType<typeof startSite>>) {
  let signedIn = false
  /** The token, before the user has signed out. */
  let token = 'secret'
  /** How the next payments go; "lost" is no answer. */
  const statuses: string[] = []
  const account: Answer = (_body, { url }) => ((signedIn ||= url!.endsWith('?in')) ? home : signIn)
  Object.assign(answers, {
    '/api/app_manager/user_web': (_body, _request, response) =>
      void response.writeHead(302, { location: '/app_manager/user' }).end(),
    '/app_manager/user': account,
    '/login': () => signIn,
    '/logout': () => {
      signedIn = false
      token = ''
      return page('<h1>Goodbye</h1>')
    },
    '/api/app_manager/user': (_body, { headers }) =>
      headers['api-token'] === token
        ? { user: { id: 7, name: 'Ada' }, data: {}, basic: {} }
        : { code: 1001, msg: 'Signed out' },
    '/api/app_manager/pay_code': () => ({ payUrl: 'pay:o1', body: '¥ 42', payExpireSeconds: 50 }),
    '/api/app_manager/pay_status': (_body, _request, response) => {
      const status = statuses.shift() ?? 'WaitPay'
      return status === 'lost' ? void response.destroy() : { status }
    },
    '/api/server/all': () => ({ records: [] }),
  } satisfies typeof answers)
  return { statuses }
}
