/** Model packages in the data root's `model` folder. */
import type { ServerRecord } from '../../contract/record'
import { generateServerKey, isCloudName } from './record'

export async function scanModelFolder(): Promise<ServerRecord[]> {
  const found: ServerRecord[] = []
  for (const { name: folder } of await $mapi.file.list('model', { isDataPath: true })) {
    const config = await readConfig(`model/${folder}/config.json`)
    if (!config) continue
    const name = String(config.name || folder)
    const version = String(config.version || '1.0.0')
    if (isCloudName(name)) {
      void $mapi.log.error('Server.Scan.NameNotAllowed', { folder, name })
      continue
    }
    found.push({
      key: generateServerKey({ name, version }),
      name,
      title: config.title || folder,
      version,
      type: 'local',
      autoStart: config.entry === '__ZiruVizuva__',
      functions: config.functions || [],
      localPath: `model/${folder}`,
      settings: config.settings || [],
      setting: config.setting || {},
      config,
    })
  }
  return found
}

async function readConfig(path: string): Promise<Record<string, any> | null> {
  try {
    return JSON.parse((await $mapi.file.read(path, { isDataPath: true })) ?? 'null')
  } catch {
    return null
  }
}

/** The stored record brought up to date with its package. The user's settings, the type and the folder stay. */
export function mergeScanned(stored: ServerRecord, scanned: ServerRecord): ServerRecord {
  return {
    ...stored,
    settings: stored.settings ?? scanned.settings,
    functions: scanned.functions,
    config: scanned.config,
    title: scanned.title,
    autoStart: stored.autoStart || scanned.autoStart,
  }
}
