/** The command-line tool `velmora`: where it lies, and its way onto the user's search path. */
import { execFile } from 'node:child_process'
import { mkdir, rename, symlink } from 'node:fs/promises'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { exists } from './file/content'
import { platformName } from './platform'
import { resourcesFolder } from './shell'

const run = promisify(execFile)

const place = () => join(resourcesFolder(), 'bin', platformName() === 'win' ? 'velmora.cmd' : 'velmora')

/** Where the link to it goes. Windows has none: there the user adds the tool's folder to the search path. */
const link = () => (platformName() === 'osx' ? '/usr/local/bin/velmora' : join(homedir(), '.local', 'bin', 'velmora'))

/** The system asks for the password. The path is an argument, so that nothing in it is read as a command. */
const linkAsAdministrator = `on run {tool, link}
do shell script "mkdir -p /usr/local/bin && ln -sf " & quoted form of tool & " " & quoted form of link with administrator privileges
end run`

export const commandLineTool = {
  async state() {
    const folders = (process.env.PATH ?? '').split(delimiter).map(folder => join(folder, 'velmora'))
    // The search path of this process may be older than the folder.
    const found = await Promise.all([link(), ...folders].map(exists))
    return { path: place(), isInstalled: found.includes(true) }
  },

  async install() {
    if (platformName() === 'osx') return void (await run('osascript', ['-e', linkAsAdministrator, place(), link()]))
    await mkdir(dirname(link()), { recursive: true })
    const fresh = `${link()}.${process.pid}`
    await symlink(place(), fresh)
    await rename(fresh, link())
  },
}
