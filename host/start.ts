/** Start-up in order, beside a browser that is on its way: the language, the stores, the windows, the HTTP API. */
import { AppConfig } from '../contract/config'
import { recordOf } from '../contract/data'
import { Fault, faultText } from '../contract/fault'
import { getNetworkInterfaces } from '../service/misc'
import { endLeftovers } from '../service/leftovers'
import { platformArch, platformName } from '../service/platform'
import { openDesktop } from '../shell/desktop'
import type { Launch } from '../shell/launch'
import type { Desktop } from '../shell/types'
import { answerRequest } from './channels'
import { setDesktop } from './desktop'
import { locateFile } from './document'
import { appEnv, packaged } from './env'
import { report } from './error-report'
import { broadcast } from './event'
import { mainTranslate, readyAsync } from './lang'
import { log } from './log'
import { file, shell } from './services'

const cleaning = { first: 5_000, pause: 600_000, days: 1 }

/** Loaded while the browser starts, since both take long. */
const core = () => import('./core')
type Core = Awaited<ReturnType<typeof core>>

export const comeForward = async () => (await core()).comeForward()

export async function start(launch: Promise<Launch>) {
  catchFailures()
  try {
    await startAll(await launch)
  } catch (error) {
    const reason = error instanceof Fault ? error.message : error
    log.error('Start.error', reason)
    console.error(reason)
    process.exit(1)
  }
}

async function startAll(launch: Launch) {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, async () => (await core()).end(signal === 'SIGINT' ? 130 : 143))

  log.info('Starting')
  log.info('LaunchInfo', { isPackaged: packaged(), userData: appEnv.userData, dataRoot: appEnv.dataRoot })
  await readyAsync()
  const opening = openOwnDesktop(launch)
  opening.catch(() => {}) // awaited below

  const loaded = await core()
  const { hubFiles, UserService, createMainWindow, giveUp } = loaded
  await endLeftovers(appEnv.dataRoot)
  // What is asked of the cloud waits for the account, the start does not.
  UserService.init().catch(error => log.error('User.init.error', error))
  const refusal = await openDatabase(loaded, opening)

  const desktop = await opening
  setDesktop(desktop)
  followDesktop(desktop, loaded)
  if (refusal) return giveUp(refusal)

  hubFiles.removeLeft().catch(error => log.error('HubFiles.RemoveLeft.Error', error))
  void hubFiles.listNamed()
  console.log(`Velmora is open. Its data and logs: ${appEnv.dataRoot}`)
  // The window takes up what the API accepts.
  createMainWindow()
    .catch(error => log.error('MainWindow.error', error))
    .then(() => startHttpApi(loaded))
  showTray(desktop, loaded)
  cleanTemp(cleaning.first)
}

const openOwnDesktop = (launch: Launch) =>
  openDesktop(launch, {
    name: 'velmora',
    facts: {
      platformName: platformName(),
      platformArch: platformArch(),
      packaged: packaged(),
      userAgent: shell.getUserAgent(),
      networkInterfaces: getNetworkInterfaces(),
      site: AppConfig.website,
    },
    answer: answerRequest,
    log: (label, data) => log.info(label, data),
    development: !packaged(),
    menu: {
      cut: mainTranslate('menu.cut'),
      copy: mainTranslate('menu.copy'),
      paste: mainTranslate('menu.paste'),
    },
  })

/** Answers why the application cannot work with the database, if it cannot. */
async function openDatabase({ db, greet }: Core, opening: Promise<Desktop>) {
  try {
    // The splash greets while a slow disk takes its time for the schema.
    await db.init(() =>
      opening
        .then(setDesktop)
        .then(greet)
        .catch(error => log.error('Splash.error', error)),
    )
  } catch (error) {
    if (error instanceof Fault) return error.message
    const about = { path: locateFile('database.db'), reason: faultText(error) }
    const { code } = recordOf(error)
    // Of these the file is sound: whoever moved it away would lose his lists.
    if (code === 'SQLITE_FULL' || code === 'ENOSPC') return mainTranslate('error.diskFull')
    if (/^SQLITE_(CANTOPEN|READONLY|IOERR_WRITE)/.test(code)) return mainTranslate('error.fileNotAllowed', about)
    return mainTranslate('error.databaseUnreadable', about)
  }
}

function followDesktop(desktop: Desktop, { end, isEnding, quit }: Core) {
  desktop.onEnded(async complaints => {
    if (isEnding()) return
    log.error('Browser.ended', complaints)
    console.error(`The browser or its display has ended, and Velmora with it. ${complaints}`)
    await end(1)
  })
  if (process.platform !== 'darwin') desktop.onAllClosed(() => quit())
  desktop.onThemeChange(() => broadcast('DarkModeChange', { isDarkMode: false }))
}

async function startHttpApi({ httpApi }: Core) {
  try {
    await httpApi.start()
    console.log(`Its HTTP API: http://127.0.0.1:${httpApi.status().port}`)
  } catch (error) {
    log.error('HttpServer auto-start failed', error)
    console.error(`Its HTTP API does not run: ${httpApi.status().reason ?? faultText(error)}`)
  }
}

function showTray(desktop: Desktop, { icon, showMainWindow, forceQuit }: Core) {
  desktop
    .tray({
      icon: icon(),
      tooltip: AppConfig.title,
      menu: [
        { label: mainTranslate('tray.showMain'), click: showMainWindow },
        { label: mainTranslate('tray.restart'), click: () => forceQuit({ restart: true }) },
        { label: mainTranslate('menu.quit'), click: () => forceQuit() },
      ],
      click: process.platform === 'win32' ? showMainWindow : undefined,
    })
    .catch(error => log.info('Tray.missing', error))
}

function cleanTemp(delay: number) {
  setTimeout(async () => {
    await file.autoCleanTemp(cleaning.days).catch(error => log.error('AutoCleanTemp.Error', error))
    cleanTemp(cleaning.pause)
  }, delay).unref()
}

/** The host outlives what nobody caught, and says so in its log. */
function catchFailures() {
  const told = (error: unknown) => (error instanceof Error ? `${error.message}\n${error.stack}` : error)
  const tell = (label: string) => (error: unknown) => {
    log.error(label, told(error))
    report(error instanceof Error ? error.message : String(error), error instanceof Error ? error.stack : undefined)
  }
  process.on('uncaughtException', tell('UncaughtException'))
  process.on('unhandledRejection', reason => {
    // Whatever it is, it is noted as it came, too.
    log.error('UnhandledRejection', reason)
    tell('UnhandledRejection')(reason)
  })
}
