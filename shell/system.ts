/** What other programs of the system do for us: open addresses and files, and ask the user for files. */
import { execFile, spawn } from 'node:child_process'
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { Fault } from '../contract/fault'
import { sessionBus } from './dbus'
import type { OpenDialogOption, Question } from './types'

/** Texts in all scripts need a locale with UTF-8, which a system may not have chosen, or chosen and never made. */
async function readableLocale() {
  const run = promisify(execFile)
  const { stdout } = await run('locale', ['charmap']).catch(() => ({ stdout: 'UTF-8' }))
  return stdout.trim() === 'UTF-8' ? {} : { LC_ALL: 'C.UTF-8' }
}

interface Answer {
  missing?: boolean
  /** Null when the user says no. */
  text: string | null
}

/** Fails with the program's own words. `started` hears its process id. */
async function ask(program: string, args: string[], started: (pid: number) => void) {
  const env = { ...process.env, ...(await readableLocale()) }
  return new Promise<Answer>((resolve, reject) => {
    const child = execFile(program, args, { cwd: homedir(), env, maxBuffer: 2 ** 26 }, (error, text, complaint) => {
      process.off('exit', end)
      if (!error) resolve({ text: text.replace(/\n$/, '') })
      else if (error.code === 'ENOENT') resolve({ missing: true, text: null })
      // The user says no with 1, and whoever ends the program with a signal.
      else if (error.code === 1 || error.signal) resolve({ text: null })
      else reject(new Fault(complaint.trim().split('\n').at(-1) || error.message))
    })
    if (child.pid) started(child.pid)
    const end = () => child.kill()
    process.once('exit', end)
  })
}

/** After this time a program that has not failed is at work. */
const startingTime = 10_000

/** Starts a program that lives on without us. One that fails at once has opened nothing. */
const launch = (program: string, ...args: string[]) =>
  new Promise<void>((resolve, reject) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' })
    child.once('error', reject)
    child.once('exit', code => (hasFailed(code) ? reject(new Error(`${program} failed (${code})`)) : resolve()))
    setTimeout(resolve, startingTime).unref()
    child.unref()
  })

const onMac = process.platform === 'darwin'
const onWindows = process.platform === 'win32'

/** The exit codes of Windows' own programs tell nothing, nor does the 4 that xdg-open makes of them in WSL. */
const hasFailed = (code: number | null) => !!code && !onWindows && !(code === 4 && process.env.WSL_DISTRO_NAME)

/** Opens a path or an address with the program that the user has chosen for its kind. */
export function openWithSystem(target: string): Promise<void> {
  if (onMac) return launch('open', target)
  if (onWindows) return launch('rundll32', 'url.dll,FileProtocolHandler', target)
  return launch('xdg-open', target)
}

export async function showItem(path: string): Promise<void> {
  if (onMac) return launch('open', '-R', path)
  if (onWindows) return launch('explorer', `/select,${path}`)
  try {
    const bus = await sessionBus()
    await bus.call({
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[pathToFileURL(path).href], ''],
    })
  } catch {
    await launch('xdg-open', dirname(path))
  }
}

/** Null when the user cancels. `started` hears the process id of the program that asks. */
export async function askForFiles(option: OpenDialogOption, started: (pid: number) => void): Promise<string[] | null> {
  const zenity = await ask('zenity', zenityArgs(option), started)
  const { missing, text } = zenity.missing ? await ask('kdialog', kdialogArgs(option), started) : zenity
  if (missing) throw new Fault('zenity and kdialog are missing')
  return text ? text.split('\n') : null
}

/** Answers whether the user has confirmed. */
export async function askUser(question: Question, started: (pid: number) => void): Promise<boolean> {
  const { title, message, confirm, cancel } = question
  const texts = [`--title=${title}`, `--text=${message}`, `--ok-label=${confirm}`, `--cancel-label=${cancel}`]
  const options = ['--question', '--modal', '--default-cancel', '--no-markup', '--width=360', ...texts]
  const { missing, text } = await ask('zenity', options, started)
  if (!missing) return text !== null
  const kdialog = ['--title', title, '--yes-label', confirm, '--no-label', cancel, '--warningyesno', message]
  return (await ask('kdialog', kdialog, started)).text !== null
}

function zenityArgs({ kind, title, defaultPath, filters = [] }: OpenDialogOption) {
  return [
    '--file-selection',
    '--modal',
    '--separator=\n',
    ...(kind === 'files' ? ['--multiple'] : []),
    ...(kind === 'folder' ? ['--directory'] : []),
    ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
    ...(title ? [`--title=${title}`] : []),
    ...(defaultPath ? [`--filename=${isFolder(defaultPath) ? join(defaultPath, '/') : defaultPath}`] : []),
    ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
  ]
}

/** With a stroke at its end, the dialog opens in the folder and not beside it. */
const isFolder = (path: string) => !!statSync(path, { throwIfNoEntry: false })?.isDirectory()

function kdialogArgs({ kind, title, defaultPath, filters = [] }: OpenDialogOption) {
  const question = {
    file: 'getopenfilename',
    files: 'getopenfilename',
    folder: 'getexistingdirectory',
    save: 'getsavefilename',
  }
  return [
    ...(title ? ['--title', title] : []),
    ...(kind === 'files' ? ['--multiple', '--separate-output'] : []),
    `--${question[kind]}`,
    defaultPath ?? homedir(),
    ...(kind === 'folder'
      ? []
      : [filters.map(({ name, extensions }) => `${name} (${patterns(extensions)})`).join('|')]),
  ]
}

/** Cameras write "A.MP4". */
const anyCase = (text: string) => text.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)
const patterns = (extensions: string[]) => extensions.map(one => (one === '*' ? '*' : `*.${anyCase(one)}`)).join(' ')
