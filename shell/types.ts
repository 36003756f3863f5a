/**
 * The desktop as the rest of the system sees it: windows, dialogs, clipboard, tray. How they come about (a browser, its
 * DevTools pipe, X11, D-Bus) is known in this folder alone.
 */
import type { PageFacts } from '../contract/link'
import type { MainProcessMessage } from '../contract/message'

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Point, Size {}

export interface Display {
  id: number
  bounds: Bounds
  workArea: Bounds
}

export interface WindowOptions {
  /** A file's path or address; that of a page of the web needs a `storage`. */
  page: string
  title: string
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** Centred on the screen where the user is at work when there is no position. */
  position?: Point
  /** A page of the web opens in a profile of this name: pages of one name share their sign-ins, none has ours. */
  storage?: string
  /** Runs before the scripts of a page of the web. */
  script?: string
  /** Whether page code gets the link to the host and a page process. */
  bridge: boolean
  /** False keeps the window hidden until `show`. */
  show?: boolean
  frame?: boolean
  rounded?: boolean
  /** From 0 (unseen) to 1. */
  opacity?: number
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  focusable?: boolean
  resizable?: boolean
  parent?: DesktopWindow
  icon?: string
  /** Which addresses that the page wants to open go to the system's browser; all others are dropped. */
  opens?: 'https' | 'web' | 'nothing'
}

export interface WindowEvents {
  /** A page has loaded, also after a reload. */
  loaded: () => void
  /** The page could not be loaded, or not be kept alive. */
  failed: (reason: string) => void
  show: () => void
  hide: () => void
  enterFullScreen: () => void
  leaveFullScreen: () => void
  /** Somebody wants the window closed; `refuse` keeps it open. A page of the web says so only when it objects. */
  close: (refuse: () => void) => void
  closed: () => void
  /** A one-way message of the page. */
  message: (channel: string, data: any) => void
}

export interface DesktopWindow {
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): () => void
  load(page: string): Promise<void>
  send(message: MainProcessMessage): void
  /** Runs a script in the page and answers its (awaited) value. */
  run<T = unknown>(script: string): Promise<T>
  show(option?: { focus?: boolean }): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  isVisible(): boolean
  state(): Promise<'normal' | 'minimized' | 'maximized' | 'fullscreen'>
  minimize(): Promise<void>
  maximize(): Promise<void>
  /** Back to the normal state. */
  restore(): Promise<void>
  getBounds(): Promise<Bounds>
  setBounds(bounds: Partial<Bounds>): Promise<void>
  center(): Promise<void>
  setMinimumSize(width: number, height: number): Promise<void>
  setParent(parent: DesktopWindow | null): Promise<void>
  /** Asks first (`close` event); answers whether the window has closed. */
  close(): Promise<boolean>
  /** Closes without asking. */
  destroy(): Promise<void>
  readonly closed: boolean
}

/** How far a view stands from each edge of its window. */
export interface Inset {
  left: number
  top: number
  right: number
  bottom: number
}

/** A page of the web within a window of ours. */
export interface WebViewOptions {
  window: DesktopWindow
  address: string
  userAgent: string
  /** Views of one name share their sign-ins; no page of ours does. */
  storage: string
  /**
   * Runs before the scripts of every page that it shows, and may take `velmoraSay` from there: a function that hands us
   * the JSON text of a list, an operation's name and its arguments.
   */
  script: string
  inset: Inset
}

export interface WebViewEvents {
  /** A page can be used. */
  ready: (address: string) => void
  failed: (address: string) => void
  /** The page at this address has called an operation that the script has given it. */
  called: (operation: string, args: unknown[], address: string) => void
  /** The page wants this address in a window of its own. */
  opens: (address: string) => void
  closed: () => void
}

export interface WebView {
  on<E extends keyof WebViewEvents>(event: E, listener: WebViewEvents[E]): void
  /** Without an address, what it shows is loaded again. */
  load(address?: string): Promise<void>
  run<T = unknown>(script: string): Promise<T>
  /** It is covered at first. Where it is not, holes let parts of our own page through. */
  cover(covered: boolean, holes?: Bounds[]): void
  /** Opens its developer tools, or closes them. */
  inspect(): Promise<void>
  close(): Promise<void>
}

export interface OpenDialogOption {
  kind: 'file' | 'files' | 'folder' | 'save'
  /** The window that asks; the dialog stays above it. */
  parent?: DesktopWindow | null
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
}

export interface Question {
  /** The window that asks; the question stays above it. */
  parent?: DesktopWindow | null
  title: string
  message: string
  confirm: string
  cancel: string
}

export interface TrayOption {
  icon: string
  tooltip: string
  menu: { label: string; click: () => void }[]
  click?: () => void
}

export interface LaunchOptions {
  /** The window that greets while the application starts: frameless, centred, above all others. */
  splash: Size & { page: string }
  /** Folder for the browser's own data. */
  profile: string
  /** Opens the DevTools port on loopback; 0 takes a free one. */
  debugPort?: number
}

export interface DesktopOptions {
  /** Name of the application to the system, such as the class of its windows. */
  name: string
  facts: PageFacts
  /**
   * Answers a page's request; what it throws reaches the page as the failure's text. A link to elsewhere asks for
   * `app:openExternal`, and a field for files for `file:openFile`.
   */
  answer(channel: string, from: DesktopWindow, args: unknown[]): unknown
  log(label: string, data?: unknown): void
  /** Without development the keys for reload and developer tools do nothing. */
  development: boolean
  /** Texts of the context menu. */
  menu: { cut: string; copy: string; paste: string }
}

export interface Desktop {
  /** Without a theme the system's counts. */
  showSplash(dark?: boolean): Promise<void>
  hideSplash(): Promise<void>
  openWindow(options: WindowOptions): Promise<DesktopWindow>
  openView(options: WebViewOptions): Promise<WebView>
  /** The last window that can take the focus has closed. */
  onAllClosed(listener: () => void): void
  /** The browser has ended, asked or not; the listener gets the last it has complained about. */
  onEnded(listener: (complaints: string) => void): void
  onThemeChange(listener: () => void): void
  pointer(): Promise<Point>
  /** The display under the mouse pointer. */
  getCurrentScreenDisplay(): Promise<Display>
  readClipboardText(): Promise<string>
  writeClipboardText(text: string): Promise<void>
  /** PNG as data address, or the empty text. */
  readClipboardImage(): Promise<string>
  writeClipboardImage(image: string): Promise<void>
  /** Opens a web or mail address with the system; the caller has checked it. */
  openExternal(address: string): Promise<void>
  openPath(path: string): Promise<void>
  showItem(path: string): Promise<void>
  /** Null when the user cancels. */
  dialog(option: OpenDialogOption): Promise<string[] | null>
  /** Answers whether the user has confirmed. */
  ask(question: Question): Promise<boolean>
  /** Logs and goes on where the system has no tray. */
  tray(option: TrayOption): Promise<void>
  /** Whether a hidden window can be brought back by the tray icon. */
  hasTray(): boolean
  getAutoLaunch(): Promise<boolean>
  setAutoLaunch(enable: boolean): Promise<void>
  /** Ends the browser with all its windows. */
  quit(): Promise<void>
}
