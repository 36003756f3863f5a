/** The workflows that a package brings: a folder each, with a `meta.json` about it. */
import { existsSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { listOf, recordOf, recordsOf, textOf } from '../../contract/data'
import { faultText } from '../../contract/fault'
import type { ParamDefinition } from '../../contract/record'
import { log } from '../log'

export interface Workflow {
  folder: string
  key: string
  title: string
  description: string
  /** As the package says it. */
  param: Record<string, any>[]
  /** The model function that it serves; "general" for none of them. */
  biz: string
  /** The user has changed it. */
  hasUserConfig: boolean
}

const userFile = 'workflow.user.json'

export async function workflowFolders(workflows: string): Promise<string[]> {
  const entries = await readdir(workflows, { withFileTypes: true })
  return entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
}

export const readMeta = async (folder: string) =>
  recordOf(JSON.parse(await readFile(join(folder, 'meta.json'), 'utf8')))

/** One that can't be read is left out. */
export async function listWorkflows(packageFolder: string): Promise<Workflow[]> {
  const workflows = join(packageFolder, 'workflows')
  if (!existsSync(workflows)) return []
  const found: Workflow[] = []
  for (const name of await workflowFolders(workflows)) {
    const folder = join(workflows, name)
    if (!existsSync(join(folder, 'meta.json'))) continue
    try {
      const meta = await readMeta(folder)
      const key = textOf(meta.name) || name
      found.push({
        folder,
        key,
        title: textOf(meta.title) || key,
        description: textOf(meta.description),
        param: recordsOf(meta.param),
        biz: textOf(meta.biz),
        hasUserConfig: existsSync(join(folder, userFile)),
      })
    } catch (error) {
      log.error('server.workflow.error', { workflow: name, error: faultText(error) })
    }
  }
  return found
}

/** The name comes from outside: only a workflow that is listed counts. */
export const findWorkflow = async (packageFolder: string, key: unknown) =>
  (await listWorkflows(packageFolder)).find(workflow => workflow.key === key)

/** Takes back what the user has changed; answers whether there was anything. */
export async function restoreWorkflow({ folder, hasUserConfig }: Workflow) {
  await rm(join(folder, userFile), { force: true })
  return hasUserConfig
}

const longTexts = /negative|prompt|text|desc|content/i

/** A field of the workflow's form, from the looser words that packages use. */
export function workflowField(spec: Record<string, any>): ParamDefinition {
  const { name, title, icon, defaultValue, placeholder, required, tips, description, type, options, opt } = spec
  const field = {
    name,
    title: title || name,
    icon: icon ?? '',
    defaultValue,
    placeholder: placeholder ?? '',
    required: Boolean(required),
    tips: tips || description || '',
  }
  if (type === 'select' || Array.isArray(options)) return { ...field, type: 'select', options: listOf(options) }
  if (type === 'number' || type === 'inputNumber') {
    const { min, max, step } = spec
    return { ...field, type: 'inputNumber', min, max, step, opt: opt ?? (name === 'seed' ? ['seed'] : []) }
  }
  const isLong = type === 'textarea' || longTexts.test(name)
  return { ...field, type: isLong ? 'textarea' : 'input', opt: listOf(opt) }
}
