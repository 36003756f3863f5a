/**
 * The stand-alone windows by name, an entry each: what the host needs to open one. Its page stands under the same name
 * in `app/start/window.ts`.
 */
export const pageWindows = {
  /** Follows a log file. */
  log: { title: 'nav.log', width: 800, height: 600, renew: true },
  /** The account in the cloud. */
  user: { title: 'nav.userCenter', width: 700, height: 500, renew: true, centerOnParent: true },
  /** An order of the account, to be paid with a phone. */
  payment: { title: 'page.payment.title', width: 500, height: 400, resizable: false },
  /** The room of a live on a streaming platform, whose events reach the live. */
  monitor: { title: 'page.monitor.title', width: 700, height: 500, isFree: true },
  /** The permissions that the system wants to be asked for. */
  setup: { title: 'page.setup.title', width: 800, height: 540, resizable: false },
  /** Which version this is. Nothing of ours opens it; pages of others may. */
  about: { title: 'about.title', width: 600, height: 500 },
  /** Where the user tells the maker what is wrong or missing. */
  feedback: { title: 'nav.feedback', width: 700, height: 600 },
  /** Shown once, to those who are new. */
  guide: { title: 'nav.guide', width: 800, height: 540, resizable: false },
} as const satisfies Record<string, PageWindow>

interface PageWindow {
  /** Key of its text. */
  title: string
  /** Pixels; the user can make the window larger, not smaller. A free one has the size that it is opened with. */
  width: number
  height: number
  isFree?: true
  resizable?: false
  /** It appears in the middle of the window that it stays above, not of the screen. */
  centerOnParent?: true
  /** An open window that is opened again takes the new data. Without this it only comes forward. */
  renew?: true
}

export type WindowName = keyof typeof pageWindows

/** What each window is opened with: the property `data` of its page. */
export interface WindowData {
  log: {
    /** Absolute path. */
    log: string
  }
  user: {
    /** For the cloud's own page, such as which part of it is wanted. */
    readyParam?: Record<string, unknown>
  }
  payment: object
  monitor: {
    /** Address of the room. */
    url: string
    title?: string
    width?: number
    height?: number
    /** Path of the cloud that answers the script which reads the room. */
    script?: string
    openDevTools?: boolean
    /** The windows that hear what happens in the room, or the one. */
    broadcastPages?: string | string[]
  }
  setup: object
  about: object
  feedback: object
  guide: object
  /** The pages of a server for node workflows, which are no pages of ours. */
  'comfyui-view': {
    url: string
    title?: string
    width?: number
    height?: number
    /** Names of the workflows that it opens with, the first one in front. */
    comfyuiNames?: string | string[]
  }
}

export interface OpenOption {
  /** False opens one more window of this name beside one that is open. */
  singleton?: boolean
  /** Name of the window that it stays above. */
  parent?: string
}
