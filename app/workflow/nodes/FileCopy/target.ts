/** Puts a file where the user wants it, and leaves alone what is there unless told otherwise. */
import { faultText } from '../../../../contract/fault'
import { FileUtil } from '../../../lib/file'
import { runWork } from '../../work'

export interface TargetData {
  /** Otherwise the new file gets a number behind its name. */
  overwrite: boolean
}

type Put = (from: string, to: string, option: { overwrite: boolean }) => Promise<void>

export const putFile = (put: Put, texts: { done: string; failed: string }) =>
  runWork<TargetData>(async ({ data: { overwrite = false }, inputs: { From, To }, outputs }) => {
    if (!From) throw '源文件未配置'
    if (!To) throw '目标文件未配置'
    // A name alone would lie in the application's folder, where nobody looks for it.
    if (!/^([/\\]|[a-z]:[/\\])/i.test(To)) throw '目标文件需要完整路径'
    const isFolder = await $mapi.file.isDirectory(To)
    if (isFolder && overwrite) throw new Error(`${To} 是文件夹`)
    const wanted = isFolder ? `${To.replace(/[/\\]+$/, '')}/${FileUtil.getBaseName(From, true)}` : To
    outputs.Value = await toFreeName(wanted, target => put(From, target, { overwrite }))
  }, texts)

/** "a.mp4", or the first of "a_1.mp4", "a_2.mp4" and so on that nothing has. */
async function toFreeName(path: string, put: (target: string) => Promise<void>) {
  const ext = $mapi.file.ext(path)
  const stem = ext ? path.slice(0, -ext.length - 1) : path
  for (let number = 0; ; number++) {
    const target = number ? `${stem}_${number}${ext && `.${ext}`}` : path
    try {
      await put(target)
      return target
    } catch (error) {
      if (!/^(Copy\.)?FileAlreadyExists/.test(faultText(error))) throw error
    }
  }
}
