/** The page registry `__page`: what page code registers so that the host may call it. */
import type { HostLink } from '../contract/link'
import type { PageCalls } from '../contract/message'

type Hook = (data?: any) => void
export type Listener = (data: any) => void

/** Answers by one of the two callbacks; a promise that fails counts as a failed call. */
export type PageCallHandler<Data = any> = (
  resolve: (data?: unknown) => void,
  reject: (message: string) => void,
  data: Data,
) => unknown

const hookNames = [
  'onShow',
  'onHide',
  'onMaximize',
  'onUnmaximize',
  'onEnterFullScreen',
  'onLeaveFullScreen',
  'onShowQuitConfirmDialog',
] as const
type HookName = (typeof hookNames)[number]

export function createPage(link: Pick<HostLink, 'send'>) {
  const hooks: Partial<Record<HookName, Hook>> = {}
  const setters = Object.fromEntries(hookNames.map(name => [name, (hook: Hook) => void (hooks[name] = hook)]))

  const broadcastListeners: Record<string, Listener[]> = {}
  const callPage: Record<string, PageCallHandler> = {}
  const registrations = new EventTarget()
  const channel: Record<string, Listener> = {}

  return {
    hooks,
    ...(setters as Record<HookName, (hook: Hook) => void>),

    broadcastListeners,
    onBroadcast(type: string, listener: Listener) {
      broadcastListeners[type] = [...(broadcastListeners[type] ?? []), listener]
    },
    offBroadcast(type: string, listener: Listener) {
      if (type in broadcastListeners)
        broadcastListeners[type] = broadcastListeners[type].filter(one => one !== listener)
    },

    callPage,
    registerCallPage<Name extends keyof PageCalls>(type: Name, handler: PageCallHandler<PageCalls[Name]>) {
      callPage[type] = handler
      registrations.dispatchEvent(new Event('registered'))
    },
    nextRegistration: () =>
      new Promise(resolve => registrations.addEventListener('registered', resolve, { once: true })),

    channel,
    /** Answers the random name under which the host reaches the handler. */
    createChannel(handler: Listener): string {
      const name = Math.random().toString(36).slice(2)
      channel[name] = handler
      return name
    },
    destroyChannel(name: string) {
      delete channel[name]
    },

    /** To a page that shows this one within itself: no page of ours stands in another. */
    ipcSendToHost(_name: string, _type: string, _data?: unknown) {},
    /** A message to the host that has no answer. */
    ipcSend(name: string, type: string, data?: unknown) {
      link.send(name, { type, data })
    },
  }
}

export type PageApi = ReturnType<typeof createPage>
