/** The picture of a window in task bars. The browser puts a globe in its place when the page has loaded. */
import type { Picture } from './native'
import type { WindowTools } from './x11-window'

export function makeIcon({ X, atom, call }: WindowTools, id: number) {
  let own: Buffer | undefined
  const show = () => own && X.ChangeProperty(0, id, atom._NET_WM_ICON, X.atoms.CARDINAL, 32, own)
  return {
    set({ width, height, rgba }: Picture) {
      const pixels = [width, height]
      for (let at = 0; at < rgba.length; at += 4)
        pixels.push(((rgba[at + 3]! << 24) | (rgba[at]! << 16) | (rgba[at + 1]! << 8) | rgba[at + 2]!) >>> 0)
      own = Buffer.from(Uint32Array.from(pixels).buffer)
      show()
    },
    /** Call it when the picture has changed. */
    async keep() {
      if (!own) return
      const length = own.length / 4
      const { data } = await call<{ data: Buffer }>(done =>
        X.GetProperty(0, id, atom._NET_WM_ICON, X.atoms.CARDINAL, 0, length, done),
      )
      if (!own.equals(data)) show()
    },
  }
}
