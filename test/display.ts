/** A display as its user has it: the windows that can be seen, the keys, the window manager's close button. */
import { execFileSync } from 'node:child_process'
import x11 from 'x11'

export interface Seen {
  id: number
  /** Size and place, such as "600x350+420+275". */
  geometry: string
}

/** Key codes of the virtual display, by what is on them in English. */
export const keys = {
  control: 37,
  shift: 50,
  escape: 9,
  delete: 119,
  back: 166,
  n: 57,
  t: 28,
  a: 38,
  x: 53,
  v: 55,
  z: 52,
}

export async function openDisplay({ DISPLAY: display, XAUTHORITY }: NodeJS.ProcessEnv) {
  process.env.XAUTHORITY = XAUTHORITY
  const { client: X, screen } = await new Promise<{ client: any; screen: any[] }>((resolve, reject) =>
    x11.createClient({ display }, (error, display) => (error ? reject(error) : resolve(display))),
  )
  X.on('error', () => {}) // windows vanish while they are looked at
  const root = screen[0].root
  const ask = (request: string, ...args: unknown[]) =>
    new Promise<any>(resolve =>
      X[request](...args, (error: unknown, answer: unknown) => {
        resolve(error ? null : answer)
        return true
      }),
    )
  const atom = (text: string) => ask('InternAtom', false, text)
  const input = await ask('require', 'xtest')

  /** The windows of the application that can be seen, the lowest first. */
  async function windows(): Promise<Seen[]> {
    const found: Seen[] = []
    const look = async (id: number, depth: number) => {
      const [attributes, place, className] = await Promise.all([
        ask('GetWindowAttributes', id),
        ask('GetGeometry', id),
        ask('GetProperty', 0, id, X.atoms.WM_CLASS, X.atoms.STRING, 0, 64),
      ])
      if (attributes?.mapState !== 2 || !place) return
      if (/velmora/i.test(String(className?.data))) {
        const { destX, destY } = await ask('TranslateCoordinates', id, root, 0, 0)
        found.push({ id, geometry: `${place.width}x${place.height}+${destX}+${destY}` })
      } else if (depth) for (const child of (await ask('QueryTree', id))?.children ?? []) await look(child, depth - 1)
    }
    for (const id of (await ask('QueryTree', root)).children) await look(id, 1)
    return found
  }

  return {
    windows,
    /** How wide the picture is that task bars show for the window. */
    async iconWidth({ id }: Seen) {
      const { data } = await ask('GetProperty', 0, id, await atom('_NET_WM_ICON'), X.atoms.CARDINAL, 0, 1)
      return data.readUInt32LE(0)
    },
    /** Presses the keys together. */
    press(...codes: number[]) {
      for (const code of codes) input.FakeInput(input.KeyPress, code, 0, root, 0, 0)
      for (const code of codes.reverse()) input.FakeInput(input.KeyRelease, code, 0, root, 0, 0)
    },
    /** Gives the keyboard the letters of another country. */
    layout(country: string) {
      execFileSync('setxkbmap', ['-display', display!, country])
    },
    /** Moves the mouse, on the way pressing or releasing its button. The eighth is for back. */
    mouse(x: number, y: number, button?: 'press' | 'release', number = 1) {
      input.FakeInput(input.MotionNotify, 0, 0, root, x, y)
      if (button) input.FakeInput(button === 'press' ? input.ButtonPress : input.ButtonRelease, number, 0, root, 0, 0)
    },
    async close(window: Seen) {
      X.SendClientMessage(root, window.id, await atom('_NET_CLOSE_WINDOW'), 32, [0, 2])
    },
    end: () => X.terminate(),
  }
}
