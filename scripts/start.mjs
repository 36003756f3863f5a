/**
 * `npm start`: installs what is missing, builds what has changed, and becomes the application; without a display on a
 * virtual one. Plain JavaScript on Node's own modules, since nothing is installed yet.
 */
import { tmpdir } from 'node:os'
import { userData } from '../host/user-data.mjs'
import { callInstance } from '../shell/instance.mjs'
import { hasDisplay, prepare, refuse } from './prepare.mjs'
import { virtualScreen } from './screen.mjs'

// An open one goes on with the files that it began with: what is new waits for the first start after it has ended.
const answer = await callInstance(userData).catch(() => '') // there is no such folder yet
if (answer) {
  console.log(answer)
  process.exit()
}
await prepare({ build: true })
if (!hasDisplay()) {
  // It keeps its key and its socket there.
  const screen = await virtualScreen().catch(error => refuse(`No display can be made in ${tmpdir()}: ${error.message}`))
  const { DISPLAY, XAUTHORITY } = screen.env
  console.log(`No display found: running on a virtual one (DISPLAY=${DISPLAY} XAUTHORITY=${XAUTHORITY}).`)
  // It ends with this process; when the application starts itself again, it needs a new one.
  Object.assign(process.env, screen.env, { VELMORA_VIRTUAL_DISPLAY: screen.env.DISPLAY })
}
await import('../dist-host/main.js')
