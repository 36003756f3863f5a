/** A display with several screens, as a desk has them: each of its own size, and any of them may be unplugged. */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { virtualScreen } from '../scripts/screen.mjs'

const config = `Section "Device"
  Identifier "card"
  Driver "dummy"
  VideoRam 100000
EndSection
Section "Screen"
  Identifier "screens"
  Device "card"
  DefaultDepth 24
  SubSection "Display"
    Virtual 8000 3000
  EndSubSection
EndSection
`

/** The screens stand side by side, the first is the primary one. Sizes are such as "1920x1080". */
export async function severalScreens(...sizes: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-screens-'))
  const file = join(folder, 'xorg.conf')
  writeFileSync(file, config)
  const screen = await virtualScreen('Xorg', ['-config', file, '-logfile', join(folder, 'log')])
  const xrandr = (...args: string[]) => execFileSync('xrandr', args, { env: { ...process.env, ...screen.env } })
  let left = 0
  const outputs = sizes.flatMap((size, index) => {
    const [width, height] = size.split('x').map(Number)
    const output = `DUMMY${index}`
    const across = [0, 10, 20, 30].map(more => String(width + more))
    const down = [0, 3, 6, 10].map(more => String(height + more))
    xrandr('--newmode', size, '100', ...across, ...down)
    xrandr('--addmode', output, size)
    left += width
    return ['--output', output, '--mode', size, '--pos', `${left - width}x0`]
  })
  xrandr(...outputs, '--output', 'DUMMY0', '--primary')
  return {
    ...screen,
    unplug: (index: number) => xrandr('--output', `DUMMY${index}`, '--off'),
    end() {
      screen.end()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
