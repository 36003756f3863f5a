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

export function addAccount({ answers }: Awaited<ReturnType<typeof startSite>>) {
  let signedIn = false
  const home: Answer = (_body, { url }) =>
    (signedIn ||= url!.endsWith('?in')) ? page('<h1>Hello Ada</h1><a href="/logout">Sign out</a>') : signIn
  Object.assign(answers, {
    '/api/app_manager/user_web': (_body, _request, response) =>
      void response.writeHead(302, { location: '/app_manager/user' }).end(),
    '/app_manager/user': home,
    '/login': () => signIn,
    '/logout': () => {
      signedIn = false
      return page('<h1>Goodbye</h1>')
    },
    '/api/app_manager/user': (_body, { headers }) =>
      signedIn && headers['api-token'] === 'secret'
        ? { user: { id: 7, name: 'Ada' }, data: {}, basic: {} }
        : { code: 1001, msg: 'Signed out' },
    '/api/server/all': () => ({ records: [] }),
  } satisfies typeof answers)
}
