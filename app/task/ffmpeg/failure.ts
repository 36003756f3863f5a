/** Why ffmpeg has failed, in its own words. */
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'

/** Of the machine, not of a file: it would befall another way to do the same, too. */
export class MachineFault extends Fault {}

/** Of a drive that is pulled out, and of one in the network that is no longer reached. */
const driveLoss =
  '(?:Input/output error|Host is down|Stale file handle|Transport endpoint is not connected|Connection timed out)'

const machineFailure = new RegExp(
  `(No space left on device|${driveLoss}|Permission denied|Read-only file system|Cannot allocate memory)$`,
)

const faultOf = (reason: string, text = reason) => new (machineFailure.test(reason) ? MachineFault : Fault)(text)

/** Of what `spawnBinary` has thrown, and the arguments. */
export function ffmpegFault(failure: string, args: string[]) {
  const [, code, output] = /failed with code (-?\d+) : ([^]*)/.exec(failure) ?? []
  if (!code) return faultOf(failure)
  const text = (reason: string) => `FFmpeg error (code ${code}): ${reason}`
  // Since version 7 a failure may have the code of a signal, too, but one that is killed cannot say that it ends.
  const wasKilled = Number(code) > 128 && Number(code) < 160 && !/\[fatal] |Conversion failed!/.test(output)
  if (wasKilled) return new MachineFault(text(translate('error.ffmpegKilled')))
  const reason = reasonIn(named(output, args))
  return faultOf(reason, text(reason))
}

/** When the disk is full at the very end, or that of the video is gone midway, ffmpeg calls that a success. */
export function hiddenFault(output: string, args: string[]) {
  const loss = new RegExp(String.raw`^\[error] (Error (?:writing trailer|closing file).*|.*: ${driveLoss})$`, 'm')
  const [, reason] = loss.exec(named(output, args)) ?? []
  return reason && faultOf(reason)
}

/** Since version 7 it tells the files by their numbers. Here they get their names, as they had before. */
function named(output: string, args: string[]) {
  const inputs = args.filter((_, place) => args[place - 1] === '-i')
  return output
    .replace(
      /^\[in#(\d+).*?] (\[\w+] )(?:Error (?:opening input|during demuxing): )?/gm,
      (_, number, level) => `${level}${inputs[number]}: `,
    )
    .replace(/^\[out#.*?] (\[\w+] )(?:Error opening output )?/gm, '$1')
}

/** What the system refuses ends the work; else the first error behind the last word of progress is what the others follow from. */
function reasonIn(output: string) {
  const lines = output.split(/[\r\n]+/).filter(line => line.trim())
  const isError = (line: string) => /\[(error|fatal)] /.test(line)
  // How far it has come may be told once more behind them.
  const end = lines.findLastIndex(isError) + 1
  const progress = lines.slice(0, end).findLastIndex(line => / size= /.test(line))
  const errors = lines.slice(progress + 1, end).filter(isError)
  const refusal = errors.find(
    line => machineFailure.test(line) || line.endsWith('Invalid data found when processing input'),
  )
  return (refusal ?? errors[0] ?? lines.at(-1) ?? '').replace(/^.*?\[(error|fatal)] /, '')
}
