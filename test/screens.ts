/** A display with several screens, as a desk has them: each of its own size, and any of them may be unplugged. */
import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { virtualScreen } from '../scripts/screen.mjs'

/** It leaves the computer's own keyboard, mouse and graphics card alone. */
const config = `Section "ServerFlags"
  Option "AutoAddDevices" "false"
  Option "AutoAddGPU" "false"
EndSection
Section "Device"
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

/** Everything is so many times as large. */
const settings = (scale: number) =>
  `Gdk/WindowScalingFactor ${scale}\nGdk/UnscaledDPI 98304\nXft/DPI ${scale * 98304}\n`

/** The screens stand side by side, the first is the primary one. Sizes are such as "1920x1080". */
export async function severalScreens(scale: number, ...sizes: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-screens-'))
  const file = join(folder, 'xorg.conf')
  writeFileSync(file, config)
  const screen = await virtualScreen('/usr/lib/xorg/Xorg', ['-config', file, '-logfile', join(folder, 'log')])
  const env = { ...process.env, ...screen.env }
  function xrandr(...args: string[]) {
    execFileSync('xrandr', args, { env })
    // Only when it is asked does the display look at what is plugged in.
    execFileSync('xrandr', { env, stdio: 'ignore' })
  }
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
  const scaling = join(folder, 'xsettings')
  writeFileSync(scaling, settings(scale))
  const desktop = spawn('xsettingsd', ['-c', scaling], { env, stdio: 'ignore' })
  return {
    ...screen,
    rescale(next: number) {
      writeFileSync(scaling, settings(next))
      desktop.kill('SIGHUP')
    },
    unplug: (index: number) => xrandr('--output', `DUMMY${index}`, '--off'),
    end() {
      desktop.kill()
      screen.end()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
