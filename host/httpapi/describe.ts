/** What the stored model servers tell outside programs of themselves. */
import { listOf, recordOf, recordsOf } from '../../contract/data'
import { generateServerKey, type ServerRecord } from '../../contract/record'
import { log } from '../log'
import { modelFunctions } from '../server/functions'
import { errorToText, getModule } from '../server/registry'
import type { Fields } from './reply'
import { serverInfoOf } from './servers'

/** What callers pass to each function. */
const functionArgNames: Record<string, string[]> = {
  ...Object.fromEntries(Object.entries(modelFunctions).map(([name, { inputs }]) => [name, inputs])),
  comfyui: ['comfyuiName', 'param'],
  general: ['generalName', 'param'],
}

/** Every function that the server offers, with what its stored configuration says of it. */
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

const identityOf = (record: ServerRecord) => ({
  id: generateServerKey(record),
  name: record.name,
  version: record.version,
  title: record.title || record.name,
})

export function summarize(record: ServerRecord) {
  return {
    ...identityOf(record),
    functions: functionsOf(record).map(({ name, args, definition }) => ({
      name,
      args,
      param: listOf(definition.param),
    })),
  }
}

/** What the server tells the forms of the pages, or nothing while it cannot be reached. */
async function configOf(record: ServerRecord): Promise<Fields> {
  try {
    const module = await getModule(await serverInfoOf(record))
    return recordOf((await module.config?.())?.data)
  } catch (error) {
    log.info('httpserver.modelInfo', errorToText(error))
    return {}
  }
}

const describeFunction = ({ name, title, description, param, result }: Fields) => ({
  name,
  title: title || name,
  description: description ?? '',
  param: recordsOf(param).map(entry => ({
    name: entry.name,
    title: entry.title,
    type: entry.type || 'text',
    default: entry.defaultValue ?? entry.default ?? '',
    placeholder: entry.placeholder ?? '',
    required: entry.required ?? false,
    options:
      entry.options ?? recordsOf(entry.speakers).map(({ name, title }) => ({ value: name, label: title ?? name })),
    hint: entry.hint ?? '',
    min: entry.min,
    max: entry.max,
  })),
  result: recordsOf(result).map(entry => ({
    name: entry.name,
    title: entry.title,
    type: entry.type || 'string',
    description: entry.description ?? '',
  })),
})

export async function describe(record: ServerRecord) {
  const config = recordOf(record.config)
  const { functions, general } = await configOf(record)
  return {
    ...identityOf(record),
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
      ...describeFunction({ ...definition, ...recordOf(recordOf(functions)[name]), name }),
      args,
    })),
    general: recordsOf(general).map(describeFunction),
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
