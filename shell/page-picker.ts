/**
 * A page's own field for files opens a dialog of the browser, in which a double-click chooses nothing. The application's
 * dialog takes its place.
 */
import type { Session } from './browser'

/** Asks the host as the page itself would. */
export type AskHost = (channel: string, args: unknown[]) => unknown

/** Only extensions say which files to offer; kinds such as "image/*" stand for too many. */
function filtersOf(accept: string) {
  const extensions = accept.split(',').map(part => part.trim())
  const isList = extensions.every(one => one.startsWith('.'))
  return isList ? [{ name: accept, extensions: extensions.map(one => one.slice(1)) }] : []
}

export function takePicker(page: Session, ask: AskHost): [string, object] {
  async function choose({ mode, backendNodeId }: { mode: string; backendNodeId: number }) {
    const { attributes } = (await page.send('DOM.describeNode', { backendNodeId })).node
    const accept = attributes.includes('accept') ? attributes[attributes.indexOf('accept') + 1] : ''
    const properties = mode === 'selectMultiple' ? ['multiSelections'] : []
    const chosen = await ask('file:openFile', [{ filters: filtersOf(accept), properties }])
    if (chosen) await page.send('DOM.setFileInputFiles', { files: [chosen].flat(), backendNodeId })
  }
  // The page may have gone meanwhile.
  page.on('Page.fileChooserOpened', chooser => void choose(chooser).catch(() => {}))
  return ['Page.setInterceptFileChooserDialog', { enabled: true }]
}
