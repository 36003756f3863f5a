/** The user chooses files, saves them elsewhere, and copies texts. */
import { safeFileName } from '../../contract/file-name'
import { translate } from '../lang'
import { Dialog } from './dialog'
import { shownError } from './error'
import { FileUtil, isWebAddress } from './file'
import { TimeUtil } from './time'
import { isRecord } from '../../contract/data'

interface SelectOption {
  /** In lower case, without the point; none lets every file through. */
  extensions?: string[]
  multiple?: boolean
  /** Takes the files that fit even when others among them don't. */
  partly?: boolean
}

/** Nothing when the user cancels, or has chosen a file of another kind. */
export async function selectNativeFile(option: SelectOption & { multiple: true }): Promise<string[] | undefined>
export async function selectNativeFile(option?: SelectOption): Promise<string | undefined>
export async function selectNativeFile({ extensions = [], multiple = false, partly = false }: SelectOption = {}) {
  try {
    const chosen = await $mapi.file.openFile({
      filters: extensions.length ? [{ name: translate('hint.fileTypes'), extensions }] : [],
      properties: multiple ? ['multiSelections'] : [],
    })
    const all = chosen?.length ? [chosen].flat() : []
    const files = extensions.length ? all.filter(file => extensions.includes(FileUtil.getExt(file))) : all
    if (files.length < all.length) {
      Dialog.tipError(translate('hint.selectFileFormat', { extensions: extensions.join(',') }))
      if (!partly) return
    }
    if (files.length) return multiple ? files : files[0]
  } catch (error) {
    Dialog.tipError(translate('error.selectFileFailed', { error: shownError(error) }))
  }
}

const sizeUnits = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

/**
 * For pages of others: one file of the page's own chooser, as its content. `accept` is what the browser knows by that
 * name, `max` such as "10MB". Null when all that was chosen is larger; a cancelled choice rejects.
 */
export function selectFileInput({ accept = '*/*', multiple = false, max = '' } = {}): Promise<File | null> {
  const [, number, unit] = /^(\d+)([A-Z]+)$/.exec(max) ?? []
  const limit = sizeUnits.includes(unit) ? Number(number) * 1024 ** sizeUnits.indexOf(unit) : Infinity
  return new Promise((resolve, reject) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple })
    input.addEventListener('cancel', () => reject())
    input.addEventListener('change', () => {
      const file = [...input.files!].find(({ size }) => size <= limit)
      if (!file) Dialog.tipError(translate('error.fileSizeExceedMax', { max }))
      resolve(file ?? null)
    })
    input.click()
  })
}

/** Saves a copy of a file, or what a web address leads to, where the user says; the dialog proposes `name`. */
export async function saveFileAs(source: string, name: string) {
  try {
    const target = await $mapi.file.openSave({ defaultPath: name })
    if (!target) return
    const isDistant = isWebAddress(source)
    const file = isDistant ? await $mapi.file.download(source) : source
    // The dialog has asked whether another file may go.
    await $mapi.file.copy(file, target, { overwrite: true }).finally(() => isDistant && $mapi.file.deletes(file))
    Dialog.tipSuccess(translate('msg.fileSavedTo', { path: target }))
  } catch (error) {
    Dialog.tipError(translate('error.saveFileFailed', { error: shownError(error) }))
  }
}

/** Saves a text as a file where the user says. */
export async function downloadFile(text: string, name = `download_${TimeUtil.datetimeString()}.txt`) {
  try {
    const target = await $mapi.file.openSave({ defaultPath: safeFileName(name) })
    if (!target) return
    await $mapi.file.write(target, text)
    Dialog.tipSuccess(translate('common.downloadSuccess'))
  } catch (error) {
    Dialog.tipError(translate('error.saveFileFailed', { error: shownError(error) }))
  }
}

/** A text, or the JSON text of an object. */
export async function copyText(value: unknown, message = '') {
  const text = isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : String(value)
  await $mapi.app.setClipboardText(text)
  Dialog.tipSuccess(message || translate('common.copySuccess'))
}
