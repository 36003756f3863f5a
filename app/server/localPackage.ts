/** Reads the `config.json` of a model package that lies anywhere on disk. No code of the package is run. */
import { AppConfig } from '../../contract/config'
import { Fault } from '../../contract/fault'
import { packageRecord, readPackageConfig } from '../../contract/model-package'
import type { ServerInfo, ServerRecord } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { envFlag } from '../lib/envFlag'
import { VersionUtil } from '../lib/version'
import { packageProblem } from './scan'
import { useServerStore } from './store'

/** The package as a server that can be added. What is wrong with it is thrown as a text for the user. */
export async function readLocalPackage(path: string): Promise<ServerRecord> {
  const [, folder] = /^(.*)[/\\]config\.json$/.exec(path) ?? []
  if (!folder) throw new Fault(translate('error.modelDirIdentifyFailed'))
  try {
    const text = await $mapi.file.read(path)
    if (text === null) throw new Fault(translate('error.fileNotFound'))
    return packageRecord(readPackageConfig(text), { type: 'localDir', localPath: folder })
  } catch (error) {
    throw new Fault(packageProblem(path, error))
  }
}

/** Such as "__ANY__". */
export const isAnyPlatform = (wanted = '') => !wanted || wanted.startsWith('__')

const isOther = (wanted: string | undefined, own: string | null) => !isAnyPlatform(wanted) && wanted !== own

/** Why the package cannot be added here, if it cannot. */
export async function findObstacle({ name, version, config }: ServerRecord): Promise<TextKey | undefined> {
  const isInstalled = await $mapi.file.exists(`model/${name}-${version}`, { isDataPath: true })
  if (isInstalled || useServerStore().getByNameVersion(name, version)) return 'error.modelVersionExists'
  if (!envFlag && isOther(config.platformName, $mapi.app.platformName())) return 'error.modelPlatformMismatch'
  if (!envFlag && isOther(config.platformArch, $mapi.app.platformArch())) return 'error.modelArchMismatch'
  if (!VersionUtil.match(AppConfig.version, config.serverRequire || '*')) return 'error.softwareVersionMismatch'
}

/** Why the host can't run the package; empty when it can. */
export async function supportHint({ localPath, name, config }: ServerRecord): Promise<string> {
  if (await $mapi.server.isSupport({ localPath, name } as ServerInfo)) return ''
  const reasons: string[] = []
  if (isOther(config.platformName, $mapi.app.platformName())) reasons.push(translate('error.platformMismatch'))
  if (isOther(config.platformArch, $mapi.app.platformArch())) reasons.push(translate('error.archMismatch'))
  if (!reasons.length) reasons.push(`config.json: "entry": "${config.entry ?? ''}"`)
  return [translate('model.notSupported'), ...reasons.map(reason => `(${reason})`)].join(' ')
}
