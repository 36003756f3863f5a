/** Model packages as they lie on disk: reading one to install it, and the workflows that a ComfyUI package holds. */
import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { recordOf } from '../../contract/data'
import { faultText } from '../../contract/fault'
import { PackageFault, packageRecord, readPackageConfig } from '../../contract/model-package'
import type { ServerRecord } from '../../contract/record'
import { mainTranslate } from '../lang'
import { log } from '../log'
import { Refusal, type Fields } from './reply'

/** Does the work, or refuses with what went wrong where. */
async function orRefuse<T>(work: () => T | Promise<T>, text: (reason: string) => string): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw new Refusal(`Error: ${text(faultText(error))}`)
  }
}

async function subfolders(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  return entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
}

const readMeta = async (workflows: string, name: string): Promise<Fields> =>
  recordOf(JSON.parse(await readFile(join(workflows, name, 'meta.json'), 'utf8')))

/** The record under which the package in a folder is installed. The folder stays where it is. */
export async function readInstallPackage(path: string): Promise<ServerRecord> {
  const text = await orRefuse(
    () => readFile(join(path, 'config.json'), 'utf8'),
    reason => `cannot read config.json: ${reason}`,
  )
  try {
    const config = readPackageConfig(text)
    if (!config.name || !config.version) throw new Refusal('Error: config.json missing name/version')
    const record = packageRecord(config, { type: 'localDir', localPath: resolve(path) })
    if (config.type === 'comfyui') await checkWorkflows(join(path, 'workflows'))
    return record
  } catch (error) {
    if (!(error instanceof PackageFault)) throw error
    const { key, params } = error
    if (key === 'error.modelConfigUnreadable') throw new Refusal(`Error: invalid config.json: ${params.reason}`)
    throw new Refusal(`Error: ${mainTranslate(key, { path: 'config.json', ...params })}`)
  }
}

async function checkWorkflows(workflows: string) {
  const names = await orRefuse(
    () => subfolders(workflows),
    reason => `cannot read workflows dir: ${reason}`,
  )
  for (const name of names) {
    const file = `workflows/${name}/meta.json`
    const { biz } = await orRefuse(
      () => readMeta(workflows, name),
      reason => `invalid meta.json: ${file} (${reason})`,
    )
    if (!biz)
      throw new Refusal(
        `Error: workflow meta.json missing biz: ${file}（工作流必须声明 biz 字段标记所属平台功能，通用工作流使用 "general"）`,
      )
  }
}

export async function listWorkflows(folder: string) {
  const workflows = join(folder, 'workflows')
  if (!existsSync(workflows)) return []
  const found: Fields[] = []
  try {
    for (const name of await subfolders(workflows)) {
      if (!existsSync(join(workflows, name, 'meta.json'))) continue
      const meta = await readMeta(workflows, name).catch(error =>
        log.error('httpserver.serverWorkflows.meta.error', { name, error }),
      )
      if (!meta) continue
      found.push({
        key: meta.name || name,
        title: meta.title || meta.name || name,
        description: meta.description ?? '',
        param: meta.param ?? [],
        biz: meta.biz ?? '',
        hasUserConfig: existsSync(join(workflows, name, 'workflow.user.json')),
      })
    }
  } catch (error) {
    log.error('httpserver.serverWorkflows.error', error)
  }
  return found
}

/** The platform function that a workflow declares itself for. The name comes from the client: only listed ones count. */
export async function workflowBiz(folder: string, comfyuiName: unknown): Promise<unknown> {
  const workflows = join(folder, 'workflows')
  try {
    const name = (await subfolders(workflows)).find(name => name === comfyuiName)
    return name && (await readMeta(workflows, name)).biz
  } catch {
    return undefined
  }
}
