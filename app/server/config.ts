/** What a model server says about itself and its functions: the forms take their parameters from it. */
import { recordOf, recordsOf, textOf, webAddress } from '../../contract/data'
import { functionNames, isFileField, readFields } from '../../contract/form-field'
import type { ParamDefinition } from '../../contract/record'
import { mediaAddress } from '../lib/file'
import { useServerStore } from './store'
import type { AnyServerRecord } from './record'

export interface ServerWorkflow {
  key: string
  title: string
  description: string
  /** The function that it runs as. */
  biz: string
  /** The user has changed it. */
  hasUserConfig: boolean
  param: ParamDefinition[]
}

interface ServerFunction {
  /** HTML from outside; so in the others. */
  content: string
  param: ParamDefinition[]
  workflows: ServerWorkflow[]
}

export interface ServerConfig {
  /** Only a model of the cloud says it here. */
  title: string
  content: string
  functions: Record<string, ServerFunction>
  /** The address of the server's own pages, while it has any. */
  httpUrl: string
  workflows: ServerWorkflow[]
  general: GeneralModel[]
  demo: ServerDemo[]
}

/** What a cloud model has made; two media stand side by side. */
export interface ServerDemo {
  type: string
  media: { url: string; title: string }[]
}

export interface GeneralModel {
  name: string
  title: string
  description: string
  param: ParamDefinition[]
  result: { name: string; title: string; type: string }[]
}

/** A record of the cloud says it itself; any other server is asked, and may refuse. */
export async function readServerConfig(record: AnyServerRecord): Promise<ServerConfig> {
  if (record.type === 'cloud') return configOf(record)
  const info = await useServerStore().serverInfo(record)
  const { code, msg, data } = await $mapi.server.config(info)
  if (code !== 0) throw new Error(msg)
  return configOf(data, record.type === 'remote' ? undefined : info.localPath)
}

/**
 * The answer of a server, of which any part may be missing or of another type. One without a folder works on another
 * machine.
 */
export function configOf(data: unknown, folder?: string): ServerConfig {
  const readForm = (param: unknown) =>
    readFields(param).map(folder === undefined ? fieldFromAway : field => fieldOfPackage(field, folder))
  const readWorkflow = ({ key, title, description, biz, hasUserConfig, param }: Record<string, unknown>) => ({
    key: textOf(key),
    title: textOf(title, textOf(key)),
    description: textOf(description),
    biz: textOf(biz),
    hasUserConfig: hasUserConfig === true,
    param: readForm(param),
  })
  const readFunction = ({ content, param, workflows }: Record<string, unknown>): ServerFunction => ({
    content: textOf(content),
    param: readForm(param),
    workflows: recordsOf(workflows).map(readWorkflow),
  })
  const { title, content, functions, httpUrl, workflows, general, demo } = recordOf(data)
  const about = (name: string) => recordOf(recordOf(functions)[name])
  return {
    title: textOf(title),
    content: textOf(content),
    httpUrl: textOf(httpUrl),
    functions: Object.fromEntries(functionNames(functions).map(name => [name, readFunction(about(name))])),
    workflows: recordsOf(workflows).map(readWorkflow),
    demo: recordsOf(demo).map(({ type, url1, title1, url2, title2 }) => ({
      type: textOf(type).replace(/2$/, ''),
      media: [
        { url: webAddress(url1), title: textOf(title1) },
        ...(textOf(type).endsWith('2') ? [{ url: webAddress(url2), title: textOf(title2) }] : []),
      ],
    })),
    general: recordsOf(general).map(({ name, title, description, param, result }) => ({
      name: textOf(name),
      title: textOf(title, textOf(name)),
      description: textOf(description),
      param: readForm(param),
      result: recordsOf(result).map(one => ({
        name: textOf(one.name),
        title: textOf(one.title, textOf(one.name)),
        type: textOf(one.type),
      })),
    })),
  }
}

/** A server on another machine cannot name files of this one, neither to be sent to it nor to be shown. */
function fieldFromAway(field: ParamDefinition): ParamDefinition {
  const shown = withSamples(field, address => (/^(https?|data):/i.test(address) ? address : ''))
  return isFileField(field) ? { ...shown, defaultValue: undefined, isSent: true } : shown
}

/** Samples without an address of their own lie in the package. */
const fieldOfPackage = (field: ParamDefinition, folder: string) =>
  withSamples(field, source => {
    if (!source || /^([a-z][a-z\d+.-]*:|[/\\])/i.test(source)) return source
    const root = new URL(`${mediaAddress(folder)}/`).href
    const { href } = new URL(source.replace(/[%#?]/g, encodeURIComponent), root)
    return href.startsWith(root) ? href : ''
  })

const withSamples = (field: ParamDefinition, addressOf: (source: string) => string): ParamDefinition => ({
  ...field,
  ...(field.speakers && {
    speakers: field.speakers.map(speaker => ({
      ...speaker,
      cover: addressOf(speaker.cover ?? ''),
      preview: addressOf(speaker.preview ?? ''),
    })),
  }),
})
