/** `npm test`: installs what is missing, builds, then checks types, lint and layers, and runs the tests. */
import { spawnSync } from 'node:child_process'
import { prepare, root } from './prepare.mjs'

await prepare({ build: true, tests: true })
const { status } = spawnSync('npm', ['run', 'check', '--silent'], {
  cwd: root,
  stdio: 'inherit',
  // Colours are for a terminal, not for a log file.
  env: process.stdout.isTTY ? process.env : { ...process.env, NO_COLOR: '1' },
})
process.exit(status ?? 1)
