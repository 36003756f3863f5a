// Makes real media with ffmpeg. A person speaks by being shown for as long as the speech lasts, with its sound.
import { execFileSync, spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

const taskFile = process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG
const { id, modelConfig } = JSON.parse(readFileSync(taskFile, 'utf8'))
const { type, text = '', video, audio, image, images = [], param } = modelConfig

function ffmpeg(extension, ...args) {
  const file = taskFile.replace(/json$/, extension)
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args, file])
  return file
}
const picture = (size = '320x180', seconds = 1) => ['-f', 'lavfi', '-i', `testsrc=s=${size}:r=25:d=${seconds}`]
const h264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p']

/** A second for every ten letters. Like many a voice it knows some scripts only. */
function speak() {
  if (!/[a-z\d]|\p{Script=Han}/iu.test(text)) throw new Error('No letter is known')
  return { url: ffmpeg('wav', '-f', 'lavfi', '-i', `sine=d=${Math.max(1, Math.round(text.length / 10))}`) }
}
const lengthOf = file =>
  String(execFileSync('ffprobe', [...'-v error -show_entries format=duration -of csv=p=0'.split(' '), file])).trim()
const film = file => ({ url: ffmpeg('mp4', '-loop', '1', '-t', '1', '-i', file, '-vf', 'scale=320:180', ...h264) })

/** Tells when something is heard, and counts the sentences. */
function listen() {
  const find = ['-i', audio, '-af', 'silencedetect=n=-40dB:d=0.3', '-f', 'null', '-']
  const output = spawnSync('ffmpeg', find, { encoding: 'utf8' }).stderr
  const edges = [...output.matchAll(/silence_(?:start|end): ([-\d.]+)/g)].map(([, time]) => time * 1000)
  const [hours, minutes, seconds] = output.match(/.*time=([\d:.]+)/s)[1].split(':')
  const times = [0, ...edges, (hours * 3600 + minutes * 60 + Number(seconds)) * 1000].map(Math.round)
  const spans = times.flatMap((start, index) => (index % 2 ? [] : [{ start, end: times[index + 1] }]))
  const heard = spans.filter(({ start, end }) => end - start > 50)
  return { records: heard.map((span, index) => ({ ...span, text: `This is sentence ${index + 1}.` })) }
}

const make = {
  asr: listen,
  soundTts: speak,
  soundClone: speak,
  // With a pace of 1 the video takes as long to make as it is.
  videoGen: () => ({
    url: ffmpeg(
      'mp4',
      ...(param.pace ? ['-re'] : []),
      ...['-stream_loop', '-1', '-i', video, '-i', audio, '-map', '0:v', '-map', '1:a', '-t', lengthOf(audio), ...h264],
    ),
  }),
  textToImage: () => ({ url: ffmpeg('png', ...picture(), '-frames:v', '1') }),
  imageToImage: () => ({ url: ffmpeg('png', '-i', image, '-vf', 'negate,scale=320:180') }),
  textToVideo: () => ({ url: ffmpeg('mp4', ...picture(), ...h264) }),
  imageToVideo: () => film(images[0]),
  about: () => ({
    text: `A ${param.word} is what you make of it.`,
    pictures: [ffmpeg('png', ...picture('200x200'), '-frames:v', '1')],
    clip: ffmpeg('mp4', ...picture(), ...h264),
  }),
  echo: () => ({ ...param, End: true }),
}

let answer
try {
  answer = make[type]()
} catch (error) {
  answer = { error: error.message }
}
console.log(`VelmoraRunResult[${id}][${Buffer.from(JSON.stringify(answer)).toString('base64')}]`)
