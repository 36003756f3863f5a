/** Reads a model package on disk to install it. */
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { faultText } from '../../contract/fault'
import { PackageFault, packageRecord, readPackageConfig } from '../../contract/model-package'
import type { ServerRecord } from '../../contract/record'
import { mainTranslate } from '../lang'
import { readMeta, workflowFolders } from '../server/workflows'
import { Refusal } from './reply'

/** Does the work, or refuses with what went wrong where. */
async function orRefuse<T>(work: () => T | Promise<T>, text: (reason: string) => string): Promise<T> {
  try {
    // Awaiting here keeps a rejected promise inside the try; returned bare, its failure would pass
    // the catch and never become a Refusal.
    return await work()
  } catch (error) {
    throw new Refusal(`Error: ${text(faultText(error))}`)
  }
}

/** The record under which the package in a folder is installed. The folder stays where it is. */
export async function readInstallPackage(path: string): Promise<ServerRecord> {
  const text = await orRefuse(
    () => readFile(join(path, 'config.json'), 'utf8'),
    reason => `cannot read config.json: ${reason}`,
  )
  try {
    const config = readPackageConfig(text)
    // A config of {} gets as far as this check and is refused here, since both parts are needed
    // for the key name|version.
    if (!config.name || !config.version) throw new Refusal('Error: config.json missing name/version')
    const record = packageRecord(config, { type: 'localDir', localPath: resolve(path) })
    // One bad workflow refuses the whole package, because the record is returned to the install
    // route only after this check.
    if (config.type === 'comfyui') await checkWorkflows(join(path, 'workflows'))
    return record
  } catch (error) {
    // The Refusals thrown inside the try leave unchanged here; any other unexpected error does
    // too, and guardRoute answers it with status 500.
    if (!(error instanceof PackageFault)) throw error
    const { key, params } = error
    if (key === 'error.modelConfigUnreadable') throw new Refusal(`Error: invalid config.json: ${params.reason}`)
    throw new Refusal(`Error: ${mainTranslate(key, { path: 'config.json', ...params })}`)
  }
}

async function checkWorkflows(workflows: string) {
  const names = await orRefuse(
    () => workflowFolders(workflows),
    reason => `cannot read workflows dir: ${reason}`,
  )
  // Folders are checked one after another, so the refusal names the first bad one and the rest are
  // not read.
  for (const name of names) {
    const file = `workflows/${name}/meta.json`
    const { biz } = await orRefuse(
      () => readMeta(join(workflows, name)),
      reason => `invalid meta.json: ${file} (${reason})`,
    )
    if (!biz)
      throw new Refusal(
        `Error: workflow meta.json missing biz: ${file}（工作流必须声明 biz 字段标记所属平台功能，通用工作流使用 "general"）`,
      )
  }
}
