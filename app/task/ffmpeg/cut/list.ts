/** What is copied from several files, one behind the other. */
import { listedFile } from '../arguments'
import type { Desk } from './desk'

/** Seconds in the file, and when the first of them is played. */
export interface Entry {
  file: string
  begin?: number
  end?: number
  at: number
}

/** Answers ffmpeg's arguments for an input that plays them all. */
export async function listInput(entries: Entry[], desk: Desk) {
  // Rounded here, so that it never adds up.
  const micro = (seconds: number) => Math.round(seconds * 1e6)
  const lines = entries.flatMap(({ file, begin, end, at }, place) => [
    listedFile(file),
    ...(begin === undefined ? [] : [`inpoint ${micro(begin)}us`]),
    ...(end === undefined ? [] : [`outpoint ${micro(end)}us`]),
    ...(entries[place + 1] ? [`duration ${micro(entries[place + 1].at) - micro(at)}us`] : []),
  ])
  const list = await desk.write(['ffconcat version 1.0', ...lines].join('\n'))
  const start = `${micro(entries[0].at)}us`
  // A thread for each input takes twice as long as none.
  const read = ['-thread_queue_size', '0', '-auto_convert', '0']
  return ['-itsoffset', start, ...read, '-f', 'concat', '-safe', '0', '-i', list]
}
