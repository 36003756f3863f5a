/** What a window system does to the browser's windows from outside. Without an adaptor they keep the browser's look. */
import type { Bounds, Inset, Point, Size } from './types'

export interface WindowLook {
  className: string
  frame: boolean
  /** Rounded outline. */
  rounded: boolean
  opacity: number
  alwaysOnTop: boolean
  skipTaskbar: boolean
  focusable: boolean
}

export interface SizeLimits {
  minimum?: Size
  /** Set where the user may not resize the window: its one size. */
  fixed?: Size
}

export interface Picture extends Size {
  rgba: Buffer
}

export interface NativeWindow {
  /** Holds from the next `show` on. */
  dress(look: WindowLook): void
  icon(picture: Picture): void
  limit(limits: SizeLimits): void
  parent(parent: NativeWindow | null): void
  /** Done when the window is on the screen. */
  show(option: { focus: boolean; at: Bounds }): Promise<void>
  hide(): Promise<void>
  /** Puts this window within another one, that far from its edges; it is covered at first. */
  embed(host: NativeWindow, inset: Inset): { cover(covered: boolean, holes?: Bounds[]): void; end(): void }
  /** Answers false where only the browser can do it. */
  move(to: Point): boolean
  focus(): Promise<void>
  /** Hears whether the window fills the whole screen, whenever its state may have changed. */
  onFullScreen(listener: (full: boolean) => void): void
  /** Hears when the window has been moved and nobody holds it any more. */
  onPlaced(listener: () => void): void
  leaveFullScreen(): void
}

export interface Native {
  /** Holds back every window of this program until it is shown. */
  watch(pid: number): void
  /** The next window that the browser creates; ask before it is created. */
  next(): Promise<NativeWindow>
  /** How many pixels of the screen make one of a page; all sizes and places are given in those of a page. */
  scale(pixels: number): void
  /** Keeps the first window of another program above one of ours. */
  adopt(pid: number, parent: NativeWindow): void
  pointer(): Promise<Point>
  end(): void
}

const plainWindow: NativeWindow = {
  dress() {},
  icon() {},
  limit() {},
  parent() {},
  async show() {},
  async hide() {},
  /** It stays a window of its own. */
  embed: () => ({ cover() {}, end() {} }),
  move: () => false,
  async focus() {},
  onFullScreen() {},
  onPlaced() {},
  leaveFullScreen() {},
}

export const plain: Native = {
  watch() {},
  next: async () => plainWindow,
  scale() {},
  adopt() {},
  pointer: async () => ({ x: 0, y: 0 }),
  end() {},
}
