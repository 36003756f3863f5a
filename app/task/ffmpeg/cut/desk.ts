/** Where work lies that needs many files, most of which are not kept. */
import { runFfmpeg, type FfmpegOption, type Watch } from '../run'

export const readBytes = async (file: string) => new Uint8Array((await $mapi.file.readBuffer(file))!)

export type Desk = ReturnType<typeof openDesk>

/** Clears it when the work has ended, however that was. */
export async function atDesk<Result>(watch: Watch, work: (desk: Desk) => Promise<Result>) {
  const desk = openDesk(watch)
  try {
    return await work(desk)
  } finally {
    await desk.clear()
  }
}

function openDesk({ signal }: Watch) {
  const files: string[] = []

  async function temp(extension: string) {
    const file = await $mapi.file.temp(extension)
    files.push(file)
    return file
  }

  return {
    /** Names a new file. */
    temp,
    async write(content: string | ArrayBuffer, extension = 'txt') {
      const file = await temp(extension)
      await $mapi.file.write(file, { content })
      return file
    },
    /** Lets ffmpeg make one, whose name ends the arguments. */
    async make(extension: string, args: string[], option: FfmpegOption = {}) {
      const file = await temp(extension)
      await runFfmpeg([...args, '-y', file], { ...option, signal })
      return file
    },
    /** It is the result. */
    keep(file: string) {
      files.splice(files.indexOf(file), 1)
      return file
    },
    clear: () => $mapi.file.clean(files),
  }
}
