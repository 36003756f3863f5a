// Speaks one text. Velmora starts this program anew for every task and hands it the path of the task file.
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

const taskFile = process.argv[2]
const { id, modelConfig, setting } = JSON.parse(readFileSync(taskFile, 'utf8'))
const { text, param } = modelConfig

// The Mandarin voice also reads English words within a Chinese text.
const language = /\p{Script=Han}/u.test(text) ? 'cmn' : 'en'
const voice = `${language}+${param.speaker}`
const wordsPerMinute = Math.round(175 * param.speed)

// Velmora copies the result to where it keeps such files, and empties the folder of the task file from time to time.
const sound = taskFile.replace(/json$/, 'wav')

try {
  const options = ['-v', voice, '-s', wordsPerMinute, '-a', setting.volume, '-w', sound].map(String)
  execFileSync('espeak-ng', ['--stdin', ...options], { input: text })
  report(existsSync(sound) ? { url: sound } : { error: 'There is nothing to speak.' })
} catch (error) {
  const missing = 'The program espeak-ng is missing. On Debian and Ubuntu: apt install espeak-ng'
  report({ error: error.code === 'ENOENT' ? missing : error.message })
}

// This line is all that Velmora reads of the output. The rest goes to the server's log.
function report(result) {
  const encoded = Buffer.from(JSON.stringify(result)).toString('base64')
  console.log(`VelmoraRunResult[${id}][${encoded}]`)
}
