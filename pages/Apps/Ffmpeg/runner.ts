/** Runs an ffmpeg command of the user, with up to five files in and five out. */
import { textsOf } from '../../../contract/data'
import { Fault } from '../../../contract/fault'
import { translate } from '../../../app/lang'
import { defineRunner } from '../../../app/task/defineRunner'
import { hasPicture } from '../../../app/task/ffmpeg/probe'
import { checkFile, runFfmpeg } from '../../../app/task/ffmpeg/run'

export const numbers = [1, 2, 3, 4, 5] as const
export type InputName = `input${(typeof numbers)[number]}`

/** Each command is one argument. "{input1:mp4}" in it stands for a chosen file, "{output1:mp3}" for a new one. */
type Ask = Record<InputName, string> & { commands: string[] }

interface Job {
  /** The maps tell the file of each placeholder, as "{input1}"; `made` are all new files, also of one named twice. */
  Prepare: { inputsMap: Record<string, string>; outputsMap: Record<string, string>; commands: string[]; made: string[] }
  Execute: void
}

export const ffmpeg = defineRunner<Ask, Job>({
  biz: 'Ffmpeg',
  steps: {
    Prepare: ({ ask }) => fillPlaceholders(ask),
    async Execute({ job, watch }) {
      const { commands, made } = job.Prepare
      // What a broken run has left would make ffmpeg ask whether to replace it.
      await $mapi.file.clean(made)
      const isWhole = !commands.some(command => ['-ss', '-t', '-to', '-stream_loop'].includes(command))
      try {
        const output = await runFfmpeg(commands, { ...watch, ...(!isWhole && { duration: 0 }) })
        for (const file of Object.values(resultFiles(job)).filter(Boolean)) {
          await checkFile(file)
          if (wasToHavePicture(file, output) && !(await hasPicture(file)))
            throw new Fault(translate('error.noPictureCopied'))
        }
      } catch (error) {
        await $mapi.file.clean(made)
        throw error
      }
    },
  },
  result: resultFiles,
  made: ({ Prepare }) => Prepare.made ?? [],
  outputs: Object.fromEntries(numbers.map(number => [`output${number}`, `output${number}`])),
})

/** ffmpeg lists the streams of each file that it begins. The cover of a song is no picture. */
function wasToHavePicture(file: string, output: string) {
  const files = output.split(/^\[info] (?=Output #|Stream mapping:)/m)
  const its = files.find(text => text.startsWith('Output #') && text.includes(`to '${file}':`))
  return /: Video: (?!.*\(attached pic\))/.test(its ?? '')
}

function resultFiles({ Prepare }: Job) {
  return Object.fromEntries(numbers.map(number => [`output${number}`, Prepare.outputsMap?.[`{output${number}}`] ?? '']))
}

async function fillPlaceholders(ask: Ask): Promise<Job['Prepare']> {
  const filled: Job['Prepare'] = { inputsMap: {}, outputsMap: {}, commands: [], made: [] }

  async function fileOf(kind: string, number: string, extension = 'bin') {
    const placeholder = `{${kind}${number}}`
    if (kind === 'input') return (filled.inputsMap[placeholder] = ask[`input${number}` as InputName] || '')
    const file = await $mapi.file.temp(extension)
    filled.made.push(file)
    return (filled.outputsMap[placeholder] = file)
  }

  // Other programs give numbers, or one text.
  for (const command of textsOf([ask.commands].flat()).map(command => command.trim())) {
    let text = ''
    let end = 0
    for (const { 0: placeholder, 1: kind, 2: number, 3: extension, index } of command.matchAll(placeholders)) {
      text += command.slice(end, index) + (await fileOf(kind, number, extension))
      end = index + placeholder.length
    }
    filled.commands.push(text + command.slice(end))
  }
  return filled
}

const placeholders = /\{(input|output)(\d+)(?::([A-Za-z\d]+))?\}/g
