/** Reads the `config.json` of a model package that lies anywhere on disk. No code of the package is run. */
import { AppConfig } from '../../contract/config'
import { Fault, faultText } from '../../contract/fault'
import type { ServerInfo, ServerRecord } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { envFlag } from '../lib/envFlag'
import { isRecord } from '../lib/object'
import { VersionUtil } from '../lib/version'
import { useServerStore } from './store'
import { generateServerKey, isCloudName } from './record'

const fieldTypes = {
  name: 'string',
  version: 'string',
  title: 'string',
  description: 'string',
  deviceDescription: 'string',
  serverRequire: 'string',
  platformName: 'string',
  platformArch: 'string',
  entry: 'string',
  functions: 'string[]',
  settings: 'object[]',
  setting: 'object',
  ziruVizuva: 'object',
}

function isOfType(value: unknown, type: string): boolean {
  if (type.endsWith('[]')) return Array.isArray(value) && value.every(item => isOfType(item, type.slice(0, -2)))
  return type === 'object' ? isRecord(value) : typeof value === type
}

/** The package as a server that can be added. What is wrong with it is thrown as a text for the user. */
export async function readLocalPackage(path: string): Promise<ServerRecord> {
  const [, folder] = /^(.*)[/\\]config\.json$/.exec(path) ?? []
  if (!folder) throw new Fault(translate('error.modelDirIdentifyFailed'))
  const config = await readConfig(path)
  const wrong = Object.entries(fieldTypes).find(([field, type]) =>
    config[field] ? !isOfType(config[field], type) : field === 'name',
  )
  if (wrong) throw new Fault(translate('error.modelConfigField', { path, field: wrong[0], type: wrong[1] }))
  if (isCloudName(config.name)) throw new Fault(translate('error.modelNameReserved', { path, name: config.name }))
  // Tasks find their server by name and version, so it always has one.
  const { name, version } = { name: config.name, version: config.version || '1.0.0' }
  return {
    key: generateServerKey({ name, version }),
    name,
    title: config.title || name,
    version,
    type: 'localDir',
    autoStart: config.entry === '__ZiruVizuva__',
    functions: config.functions || [],
    localPath: folder,
    settings: config.settings || [],
    setting: config.setting || {},
    config,
  }
}

async function readConfig(path: string): Promise<Record<string, any>> {
  try {
    const text = await $mapi.file.read(path)
    if (text === null) throw new Fault(translate('error.fileNotFound'))
    const config = JSON.parse(text)
    return isRecord(config) ? config : {}
  } catch (error) {
    throw new Fault(translate('error.modelConfigUnreadable', { path, reason: faultText(error) }))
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
