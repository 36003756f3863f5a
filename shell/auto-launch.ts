/** Whether the system starts the application when the user logs in. */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)
const runKey = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'
const command = () => [process.execPath, resolve(process.argv[1] ?? '')]

const entryFile = (name: string) =>
  process.platform === 'darwin'
    ? join(homedir(), 'Library', 'LaunchAgents', `${name}.plist`)
    : join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart', `${name}.desktop`)

export async function getAutoLaunch(name: string): Promise<boolean> {
  if (process.platform !== 'win32') return existsSync(entryFile(name))
  return run('reg', ['query', runKey, '/v', name]).then(
    () => true,
    () => false,
  )
}

export async function setAutoLaunch(name: string, enable: boolean): Promise<void> {
  if (process.platform === 'win32') {
    const value = command()
      .map(part => `"${part}"`)
      .join(' ')
    if (enable) await run('reg', ['add', runKey, '/v', name, '/t', 'REG_SZ', '/d', value, '/f'])
    else if (await getAutoLaunch(name)) await run('reg', ['delete', runKey, '/v', name, '/f'])
    return
  }
  const file = entryFile(name)
  if (!enable) return rm(file, { force: true })
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, process.platform === 'darwin' ? launchAgent(name) : desktopEntry(name))
}

function desktopEntry(name: string) {
  // A quoted argument escapes these four, the file format then each backslash, and a lone % would be a field.
  const quote = (part: string) =>
    `"${part
      .replace(/["`$\\]/g, '\\$&')
      .replaceAll('\\', '\\\\')
      .replaceAll('%', '%%')}"`
  return `[Desktop Entry]\nType=Application\nName=${name}\nExec=${command().map(quote).join(' ')}\n`
}

function launchAgent(name: string) {
  const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  const parts = command().map(part => `<string>${escape(part)}</string>`)
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Label</key><string>${name}</string>
<key>ProgramArguments</key><array>${parts.join('')}</array>
<key>RunAtLoad</key><true/>
</dict></plist>
`
}
