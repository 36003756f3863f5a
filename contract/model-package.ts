/** What a model package says of itself in its `config.json`. Whoever reads that file reads it here. */
import { isRecord, recordOf } from './data'
import { Fault, faultText } from './fault'
import { functionNames, readFields } from './form-field'
import { generateServerKey, type ParamDefinition, type ServerRecord } from './record'

export interface ModelPackageConfig {
  name?: string
  version?: string
  title?: string
  entry?: string
  type?: string
  functions?: string[] | Record<string, any>
  settings?: ParamDefinition[]
  setting?: Record<string, any>
  ziruVizuva?: {
    entry: string
    entryArgs?: string[]
    /** Each a name, "=" and a value. */
    envs?: string[]
    content?: string
    functions?: Record<string, { content?: string; param?: ParamDefinition[] }>
  }
  general?: { name: string; title?: string; param?: ParamDefinition[]; result?: { name: string }[] }[]
  [more: string]: any
}

/** What is wrong with a package. The key is that of a text for the user, which also wants the file's `path`. */
export class PackageFault extends Fault {
  constructor(
    readonly key: 'error.modelConfigField' | 'error.modelConfigUnreadable' | 'error.modelNameReserved',
    readonly params: Record<string, string>,
  ) {
    super(['config.json', ...Object.values(params)].join(': '))
  }
}

const types = {
  name: 'string',
  version: 'string',
  title: 'string',
  description: 'string',
  deviceDescription: 'string',
  serverRequire: 'string',
  platformName: 'string',
  platformArch: 'string',
  entry: 'string',
  type: 'string',
  settings: 'object[]',
  setting: 'object',
  ziruVizuva: 'object',
  'ziruVizuva.entry': 'string',
  'ziruVizuva.entryArgs': 'string[]',
  'ziruVizuva.envs': 'string[]',
  general: 'object[]',
}

function isOfType(value: unknown, type: string): boolean {
  if (type.endsWith('[]')) return Array.isArray(value) && value.every(item => isOfType(item, type.slice(0, -2)))
  return type === 'object' ? isRecord(value) : typeof value === type
}

export const readPackageConfig = (text: string) => checkPackageConfig(parse(text))

export function checkPackageConfig(config: Record<string, any>): ModelPackageConfig {
  const refuse = (field: string, type: string) => new PackageFault('error.modelConfigField', { field, type })
  for (const [field, type] of Object.entries(types)) {
    const value = field.split('.').reduce((part, name) => recordOf(part)[name], config)
    if (value && !isOfType(value, type)) throw refuse(field, type)
  }
  // Some name their functions, others say more of each.
  if (config.functions && !isRecord(config.functions) && !isOfType(config.functions, 'string[]'))
    throw refuse('functions', 'string[]')
  return config
}

/** Names with a meaning of their own: the host gives cloud models the account's rights, and "|" ends a name. */
function checkServerName({ name, version }: { name: string; version: string }) {
  const reserved = name.startsWith('Cloud') || name.includes('|') ? name : version.includes('|') && version
  if (reserved) throw new PackageFault('error.modelNameReserved', { name: reserved })
}

function parse(text: string): Record<string, any> {
  try {
    // Some editors begin a file with a byte-order mark.
    return recordOf(JSON.parse(text.replace(/^\uFEFF/, '')))
  } catch (error) {
    throw new PackageFault('error.modelConfigUnreadable', { reason: faultText(error) })
  }
}

/** The server that the package becomes. One without a name may take that of its folder. */
export function packageRecord(
  config: ModelPackageConfig,
  place: Pick<ServerRecord, 'type' | 'localPath'>,
  folder = '',
): ServerRecord {
  const name = config.name || folder
  // Tasks find their server by name and version, so it always has one.
  const version = config.version || '1.0.0'
  if (!name) throw new PackageFault('error.modelConfigField', { field: 'name', type: 'string' })
  checkServerName({ name, version })
  return {
    key: generateServerKey({ name, version }),
    name,
    title: config.title || folder || name,
    version,
    ...place,
    autoStart: config.entry === '__ZiruVizuva__',
    functions: functionNames(config.functions),
    settings: readFields(config.settings),
    setting: config.setting ?? {},
    config,
  }
}
