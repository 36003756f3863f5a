/** Names that come from elsewhere, as one part of a file's name. */

/** Only what would lead elsewhere or is refused by a file system changes. */
export const safeFileName = (text: string) => text.replace(/[/\\:*?"<>|\x00-\x1f\x7f]/g, '_')

/** What the log files of one model server begin with; the day as eight digits follows at once. */
export const serverLogStart = ({ name, version }: { name: string; version: string }) =>
  safeFileName(`${name}_${version}_`)
