/** Names that come from elsewhere, as one part of a file's name. */

/** Only what would lead elsewhere or is refused by a file system changes. */
export const safeFileName = (text: string) => text.replace(/[/\\:*?"<>|\x00-\x1f\x7f]/g, '_')

/** What the log files of one model server begin with; the day as eight digits follows at once. */
export const serverLogStart = ({ name, version }: { name: string; version: string }) =>
  safeFileName(`${name}_${version}_`)

/** The newest of a server's logs, if any of these files is one. */
export function newestServerLog(files: string[], server: { name: string; version: string }) {
  const start = serverLogStart(server)
  // The date follows the version at once: version 1.0 does not get the logs of 1.0_a.
  const isLog = (file: string) => file.startsWith(start) && /^\d{8}.*\.log$/.test(file.slice(start.length))
  return files.filter(isLog).sort().at(-1)
}
