/** Short messages and long-running states in small windows of the host's own, a quarter of the way down the screen. */
import type { LoadingOption, ToastOption } from '../contract/request'
import type { Bounds, DesktopWindow, Display, Size } from '../shell/types'
import { desktop } from './desktop'

const ring = '<circle cx="15" cy="15" r="12"/>'
const toastIcons: Record<string, string> = {
  success: `${ring}<path d="m9.5 15.5 4 4 7.5-8.5"/>`,
  error: `${ring}<path d="m11 11 8 8m0-8-8 8"/>`,
  info: `${ring}<path d="M15 13.5v7M15 9v.5"/>`,
  loading: `<g class="walk">${[0, 1, 2].map(n => `<rect x="4" y="4" width="9" height="9" rx="1.5" style="animation-delay:${-n * 0.5}s"/>`).join('')}</g>`,
}
const iconColour: Record<string, string> = { success: '#63d18f', error: '#f7857d' }

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, char => `&#${char.charCodeAt(0)};`)

const icon = (status: string) => {
  const shown = Object.hasOwn(toastIcons, status) ? status : 'success'
  return `<svg viewBox="0 0 30 30" style="stroke:${iconColour[shown] ?? '#d9d6df'}">${toastIcons[shown]}</svg>`
}

/** Three squares walk around the cells of a 2 by 2 grid, one cell always empty. */
const page = (status: string, message: string, style: string) =>
  'data:text/html;charset=utf-8,' +
  encodeURIComponent(`<!doctype html><meta charset="utf-8"><style>
html, body { margin: 0; height: 100%; overflow: hidden; background: rgb(32 29 39); user-select: none; cursor: default }
body { display: grid; place-items: center }
#bubble { display: flex; align-items: center; gap: 10px; width: max-content; max-width: 80vw; padding: 5px 10px;
  color: #fff; font: 14px/20px 'Hanken Grotesk', 'Noto Sans SC', 'Noto Sans CJK SC', 'PingFang SC', 'Microsoft YaHei', sans-serif }
svg { flex: none; width: 30px; height: 30px; fill: none; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round }
.walk rect { fill: #d9d6df; stroke: none; animation: walk 1.5s infinite }
@keyframes walk { 0%, 8% { transform: none } 25%, 33% { transform: translateX(13px) }
  50%, 58% { transform: translate(13px, 13px) } 75%, 83% { transform: translateY(13px) } to { transform: none } }
#progress { position: fixed; inset: auto 0 0; height: 5px; background: rgb(255 255 255 / 15%) }
#progress i { display: block; height: 100%; width: 0; background: #f08fd6 }
${style}</style><div id="bubble">${icon(status)}<span>${escapeHtml(message)}</span></div>
<div id="progress" hidden><i></i></div>`)

/** The display under the mouse pointer. */
export async function getCurrentScreenDisplay(): Promise<Display> {
  const [{ x, y }, displays] = await Promise.all([desktop.pointer(), desktop.displays()])
  const away = ({ bounds }: Display) =>
    Math.hypot(
      Math.max(bounds.x - x, 0, x - bounds.x - bounds.width + 1),
      Math.max(bounds.y - y, 0, y - bounds.y - bounds.height + 1),
    )
  return displays.reduce((nearest, display) => (away(display) < away(nearest) ? display : nearest))
}

async function openSmallWindow(address: string) {
  const { workArea } = await getCurrentScreenDisplay()
  const window = await desktop.openWindow({
    page: address,
    title: 'Velmora',
    width: workArea.width,
    height: 60,
    position: { x: 0, y: 0 },
    bridge: false,
    show: false,
    rounded: true,
    opacity: 0.85,
    alwaysOnTop: true,
    skipTaskbar: true,
    focusable: false,
    opens: 'nothing',
  })
  await new Promise<void>(resolve => {
    window.on('loaded', resolve)
    window.on('closed', resolve)
  })
  return { window, workArea }
}

async function showMeasured(window: DesktopWindow, workArea: Bounds, size: Size) {
  await window.setBounds({
    ...size,
    x: Math.floor(workArea.x + workArea.width / 2 - size.width / 2),
    y: Math.floor(workArea.y + workArea.height / 4),
  })
  await window.show({ focus: false })
}

const measure = (window: DesktopWindow) =>
  window.run<Size>(`{
    const bubble = document.getElementById('bubble')
    const [width, height] = ['width', 'height'].map(side => Math.ceil(bubble.getBoundingClientRect()[side]))
    // The window will be as narrow as the text, whose lines stay as they are.
    Object.assign(bubble.style, { width: width + 'px', maxWidth: 'none', boxSizing: 'border-box' })
    ;({ width, height })
  }`)

/** A toast gives way to the next one when it has been there for a second. */
const leastTime = 1000
const waiting: { message: string; option: ToastOption }[] = []
let showing: { since: number; close(): void } | null = null

/** Shows the message, or queues it behind one that has just appeared. */
export async function toast(message: string, option: ToastOption = {}) {
  if (showing) {
    const young = leastTime - (Date.now() - showing.since)
    if (young > 0) {
      for (const other of waiting) other.option = { ...other.option, duration: leastTime }
      waiting.push({ message, option })
      setTimeout(showing.close, young)
      return
    }
    const old = showing
    showing = null
    old.close()
  }
  const current = { since: Date.now(), close: () => void (gone = true) }
  let gone = false
  showing = current
  const next = () => {
    if (showing !== current) return
    showing = null
    const first = waiting.shift()
    if (first) void toast(first.message, first.option)
  }
  const { window, workArea } = await openSmallWindow(page(option.status ?? 'info', message, ''))
  const timer = setTimeout(() => current.close(), option.duration || Math.max(400 * message.length, 3000))
  window.on('closed', () => {
    clearTimeout(timer)
    next()
  })
  current.close = () => void window.destroy()
  if (gone) return current.close()
  const { width, height } = await measure(window)
  await showMeasured(window, workArea, { width: width + 20, height: height + 20 })
  void window.run(`new Promise(done => addEventListener('click', done, { once: true }))`).then(current.close, () => {})
}

export interface LoadingHandle {
  close(): void
  /** From 0 to 1. */
  percent(share: number): void
}

export async function loading(message: string, option: LoadingOption = {}): Promise<LoadingHandle> {
  const { percentAuto = false, percentTotalSeconds = 30, timeout = 0 } = option
  const { window, workArea } = await openSmallWindow(page('loading', message, '#bubble { white-space: nowrap }'))
  const handle: LoadingHandle = {
    close: () => void window.destroy(),
    percent(share) {
      if (window.closed) return
      void window
        .run(
          `{ const bar = document.getElementById('progress'); bar.hidden = false; bar.firstChild.style.width = '${Number(share) * 100}%' }`,
        )
        .catch(() => {})
    },
  }
  let share = 0
  const climb = percentAuto
    ? setInterval(() => {
        share += 0.01
        if (share < 0.995) handle.percent(share)
        else clearInterval(climb)
      }, percentTotalSeconds * 10)
    : undefined
  const end = setTimeout(handle.close, timeout || 600_000)
  window.on('closed', () => {
    clearInterval(climb)
    clearTimeout(end)
  })
  const { width } = await measure(window)
  await showMeasured(window, workArea, { width: Math.ceil(width) + 20, height: 60 })
  if (percentAuto) handle.percent(0)
  return handle
}
