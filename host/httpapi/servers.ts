/** The stored model servers as outside programs name and see them. */
import { listOf, recordOf } from '../../contract/data'
import { generateServerKey, type ServerInfo, type ServerRecord } from '../../contract/record'
import { modelFunctions } from '../server/functions'
import { listRecords } from '../server/records'
import { file } from '../services'
import { Refusal } from './reply'

/** What callers pass to each function. */
const functionArgNames: Record<string, string[]> = {
  ...Object.fromEntries(Object.entries(modelFunctions).map(([name, { inputs }]) => [name, inputs])),
  comfyui: ['comfyuiName', 'param'],
  general: ['generalName', 'param'],
}

export const usableServers = () => listRecords().filter(({ name, version }) => name && version)

/** The servers that a reference may mean: "name|version", or the name alone. */
export function matchServers(reference: string): ServerRecord[] {
  const [name, version] = reference.split('|')
  const found = usableServers().filter(record => String(record.name) === name)
  return version ? found.filter(record => String(record.version) === version).slice(0, 1) : found
}

export const findServer = (key: string) => usableServers().find(record => generateServerKey(record) === key)

export function severalVersions(records: ServerRecord[]) {
  const versions = records.map(({ version }) => version).join(', ')
  return `Multiple versions found for "${records[0].name}" (${versions}), please specify version`
}

export function resolveServerRecord(reference: string): ServerRecord {
  const records = matchServers(reference)
  if (records.length > 1) throw new Refusal(`Error: ${severalVersions(records)}`)
  if (records.length === 1) return records[0]
  const [name, version] = reference.split('|')
  throw new Refusal(`Error: Server not found: ${version ? `${name}|${version}` : name}`)
}

/** The folder of the server's package. */
export async function recordFolder({ type, localPath }: ServerRecord): Promise<string> {
  return type === 'local' || type === 'remote' ? file.fullPath(localPath) : (localPath ?? '')
}

export async function serverInfoOf(record: ServerRecord): Promise<ServerInfo> {
  return {
    localPath: await recordFolder(record),
    name: record.name,
    version: record.version,
    type: record.type ?? 'localDir',
    setting: record.setting ?? {},
    logFile: '',
    eventChannelName: '',
    config: record,
  }
}

/** Every function that the server offers, with what its configuration says of it. */
function functionsOf({ functions, config }: ServerRecord) {
  const names = listOf(functions).map(String)
  if (config?.type === 'comfyui' && !names.includes('comfyui')) names.push('comfyui')
  const definitions = recordOf(config?.functions)
  return names.map(name => ({
    name,
    args: Object.hasOwn(functionArgNames, name) ? functionArgNames[name] : [],
    definition: Object.hasOwn(definitions, name) ? recordOf(definitions[name]) : {},
  }))
}

export function summarize(record: ServerRecord) {
  return {
    id: generateServerKey(record),
    name: record.name,
    version: record.version,
    title: record.title || record.name,
    functions: functionsOf(record).map(({ name, args, definition }) => ({
      name,
      args,
      param: listOf(definition.param),
    })),
  }
}

export function describe(record: ServerRecord) {
  const config = recordOf(record.config)
  return {
    id: generateServerKey(record),
    name: record.name,
    version: record.version,
    title: record.title || record.name,
    description: config.description ?? '',
    type: record.type || config.type || 'local',
    requirements: {
      minDisk: config.minDisk ?? '',
      minMemory: config.minMemory ?? '',
      minGpu: config.minGpu ?? '',
      minGpuMemory: config.minGpuMemory ?? '',
      deviceDescription: config.deviceDescription ?? '',
    },
    functions: functionsOf(record).map(({ name, args, definition }) => ({
      name,
      title: definition.title || name,
      description: definition.description ?? '',
      args,
      param: listOf(definition.param).map(entry => ({
        name: entry.name,
        title: entry.title,
        type: entry.type || 'text',
        default: entry.defaultValue ?? entry.default ?? '',
        placeholder: entry.placeholder ?? '',
        required: entry.required ?? false,
        options: entry.options ?? [],
        hint: entry.hint ?? '',
        min: entry.min,
        max: entry.max,
      })),
      result: listOf(definition.result).map(entry => ({
        name: entry.name,
        title: entry.title,
        type: entry.type || 'string',
        description: entry.description ?? '',
      })),
    })),
    settings: listOf(record.settings).map(entry => ({
      name: entry.name,
      title: entry.title,
      type: entry.type,
      default: entry.default ?? entry.defaultValue ?? '',
      placeholder: entry.placeholder ?? '',
      options: entry.options ?? [],
      hint: entry.hint ?? '',
    })),
    config: { entry: config.entry ?? '', cloudName: config.cloudName ?? '', autoStart: Boolean(record.autoStart) },
  }
}
