/** Runs ffmpeg: tells how far it is, ends it with its task, and takes nothing half for a result. */
import { Fault } from '../../../contract/fault'
import { translate, type TextKey } from '../../lang'
import { mediaDuration } from './probe'

/** How long work hears that it must end, and tells how far it is. */
export interface Watch {
  signal?: AbortSignal
  /** From 0 to 1, and only ever more. */
  onProgress?: (part: number) => void
}

export interface FfmpegOption extends Watch {
  /** The file that must be there at the end, and hold something. */
  successFileCheck?: string
  /** Length of the output in seconds, by which progress is measured; by default that of the first input, 0 for none. */
  duration?: number
}

/** Takes the arguments as ffmpeg does. Files that must not be kept when it fails are the caller's. */
export async function runFfmpeg(args: string[], { signal, onProgress, successFileCheck, duration }: FfmpegOption = {}) {
  signal?.throwIfAborted()
  let total = duration ?? 0
  if (onProgress && duration === undefined) void inputDuration(args).then(seconds => (total = seconds))
  let stop = () => {}
  // Asked politely, an encoder may take many seconds to finish what it has begun, for a file that nobody wants.
  signal?.addEventListener('abort', () => stop())
  let told = 0
  const tell = (part: number) => {
    if (part > told) onProgress?.((told = part))
  }
  try {
    await $mapi.app.spawnBinary('ffmpeg', args.includes('-hide_banner') ? args : ['-hide_banner', ...args], {
      onlyCodeZero: true,
      closedInput: true,
      started(program) {
        stop = () => void program.stop(0)
        if (signal?.aborted) stop()
      },
      stderr(text) {
        if (total > 0) tell(Math.min(secondsDone(text) / total, 1))
      },
    })
  } catch (error) {
    signal?.throwIfAborted()
    throw ffmpegFault(String(error))
  }
  if (successFileCheck) await checkFile(successFileCheck)
  tell(1)
}

/** Whatever ffmpeg says of itself: a result is a file that holds something. */
export async function checkFile(path: string) {
  const isMade = (await $mapi.file.exists(path)) && (await $mapi.file.stat(path)).size > 0
  if (!isMade) throw new Fault(`FFmpeg completed but output file not found: ${path}`)
}

/** Makes a new temp file, whose name ends the arguments. A failure leaves nothing of it; `failure` begins its text. */
export async function makeFile(extension: string, args: string[], option: FfmpegOption = {}, failure?: TextKey) {
  const file = await $mapi.file.temp(extension)
  try {
    await runFfmpeg([...args, '-y', file], { ...option, successFileCheck: file })
    return file
  } catch (error) {
    await $mapi.file.clean([file])
    option.signal?.throwIfAborted()
    if (String(error).endsWith('No such file or directory')) throw new Fault('FileNotFound')
    throw failure ? new Fault(`${translate(failure)}: ${error}`) : error
  }
}

async function inputDuration(args: string[]) {
  const place = args.indexOf('-i') + 1
  return place ? mediaDuration(args[place]).catch(() => 0) : 0
}

/** ffmpeg tells twice a second how much it has written, as "time=00:01:02.50". */
function secondsDone(text: string) {
  const [, hours, minutes, seconds] = /time=(\d+):(\d+):([\d.]+)/.exec(text) ?? [0, 0, 0, 0]
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
}

/** Of all that ffmpeg has printed its last words tell what was wrong. */
function ffmpegFault(failure: string) {
  const [, code, output] = /failed with code (-?\d+) : ([^]*)/.exec(failure) ?? []
  if (!code) return new Fault(failure)
  const lines = output.split(/[\r\n]+/).filter(line => line.trim() && !/^(frame|size)=/.test(line))
  const wasKilled = Number(code) > 128 && Number(code) < 160
  return new Fault(
    `FFmpeg error (code ${code}): ${wasKilled ? translate('error.ffmpegKilled') : lines.slice(-5).join('\n')}`,
  )
}
