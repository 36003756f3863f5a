/** The user chooses files and copies texts. */
import { faultText } from '../../contract/fault'
import { translate } from '../lang'
import { Dialog } from './dialog'
import { isRecord } from './object'

interface SelectOption {
  /** In lower case, without the point; none lets every file through. */
  extensions?: string[]
  multiple?: boolean
}

/** Nothing when the user cancels. The system's dialog may let other files through, so check what comes back. */
export async function selectNativeFile(option: SelectOption & { multiple: true }): Promise<string[] | undefined>
export async function selectNativeFile(option?: SelectOption): Promise<string | undefined>
export async function selectNativeFile({ extensions = [], multiple = false }: SelectOption = {}) {
  try {
    const chosen = await $mapi.file.openFile({
      filters: extensions.length ? [{ name: translate('hint.fileTypes'), extensions }] : [],
      properties: multiple ? ['multiSelections'] : [],
    })
    return chosen?.length ? chosen : undefined
  } catch (error) {
    Dialog.tipError(translate('error.selectFileFailed', { error: faultText(error) }))
  }
}

/** A text, or the JSON text of an object. */
export async function copyText(value: unknown, message = '') {
  const text = isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : String(value)
  await $mapi.app.setClipboardText(text)
  Dialog.tipSuccess(message || translate('common.copySuccess'))
}
