/** The stored model servers as outside programs name them. */
import { generateServerKey, type ServerInfo, type ServerRecord } from '../../contract/record'
import { listRecords } from '../server/records'
import { file } from '../services'
import { Refusal } from './reply'

/**
 * The lookups below all go through this filter, so a record without name or version cannot be
 * addressed.
 */
export const usableServers = () => listRecords().filter(({ name, version }) => name && version)

/** The servers that a reference may mean: "name|version", or the name alone. */
export function matchServers(reference: string): ServerRecord[] {
  const [name, version] = reference.split('|')
  // Compared as text, so a version stored as the number 2 still matches "one|2".
  const found = usableServers().filter(record => String(record.name) === name)
  // With a version there is at most one match; "one|" has an empty version and counts as the bare
  // name.
  return version ? found.filter(record => String(record.version) === version).slice(0, 1) : found
}

/**
 * Needs the full key; unlike matchServers it does not accept a name alone.
 */
export const findServer = (key: string) => usableServers().find(record => generateServerKey(record) === key)

/**
 * Needs at least one record, since the name is taken from the first.
 */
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
  // For these two types file.fullPath works out the folder; for others the stored path is used as
  // it stands, or an empty text without one.
  return type === 'local' || type === 'remote' ? file.fullPath(localPath) : (localPath ?? '')
}

/**
 * Here config is the whole record, not the record's own config field.
 */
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
