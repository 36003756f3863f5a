/** Model packages in the data root's `model` folder. */
import { faultText } from '../../contract/fault'
import { PackageFault, packageRecord, readPackageConfig } from '../../contract/model-package'
import type { ServerRecord } from '../../contract/record'
import { translate } from '../lang'

/** The packages of the model folder and of the given servers; and what is wrong with those that can't be read. */
export async function scanPackages(servers: ServerRecord[]) {
  const folders = await $mapi.file.list('model', { isDataPath: true })
  const places = [
    ...folders.map(({ name }) => ({ type: 'local' as const, localPath: `model/${name}`, folder: name })),
    ...servers.flatMap(({ type, localPath }) => (type === 'localDir' ? { type, localPath, folder: '' } : [])),
  ]
  const found: ServerRecord[] = []
  const problems: string[] = []
  for (const { type, localPath, folder } of places) {
    const path = `${localPath}/config.json`
    const text = await $mapi.file.read(path, { isDataPath: type === 'local' }).catch(() => null)
    if (text === null) continue
    try {
      found.push(packageRecord(readPackageConfig(text), { type, localPath }, folder))
    } catch (error) {
      problems.push(packageProblem(path, error))
    }
  }
  return { found, problems }
}

/** What is wrong with the `config.json`, in the user's words. */
export function packageProblem(path: string, error: unknown): string {
  if (error instanceof PackageFault) return translate(error.key, { path, ...error.params })
  return translate('error.modelConfigUnreadable', { path, reason: faultText(error) })
}

/** What the package says anew about a server that is stored. The user's settings, the type and the folder stay. */
export function packageChange(stored: ServerRecord, scanned: ServerRecord): Partial<ServerRecord> | undefined {
  const { settings, functions, config, title } = scanned
  const change = { settings, functions, config, title, autoStart: stored.autoStart || scanned.autoStart }
  const known = { ...stored, ...change }
  if (JSON.stringify(known) !== JSON.stringify(stored)) return change
}
