import '../test/mapi'
import { expect, test } from 'vitest'
import { createOutputReader, extractResultFromLogs } from '../host/server/launcher'
import { pathToName } from '../service/file/name'
import { translateStored } from './lang'
import { taskErrorMessage } from './lib/error'
import { printedText } from './lib/log'
import { parseSrt } from './lib/srt'
import { splitSubtitleLines } from './speech/text'
import { secondsDone } from './task/ffmpeg/probe'
import { resolveVariables } from './workflow/reference'

/** Reads a program's output that comes line by line. */
function readOutput(text: string) {
  const reader = createOutputReader(
    () => '1',
    () => {},
  )
  for (const line of text.match(/.{1,76}/g)!) reader.take(`${line}\n`)
  reader.end()
}

test.each<[what: string, read: (text: string) => unknown, begin: string, again: string]>([
  ['a mark in subtitles', parseSrt, '', '<b'],
  ['a style in subtitles', parseSrt, '', '{\\'],
  ['a result of a program', text => extractResultFromLogs('1', text), '', 'VelmoraRunResult['],
  ['the content of a result', readOutput, 'VelmoraRunResult[1][', 'YWJj'],
  ['the title of a terminal', printedText, '', '\x1b]'],
  ['what ffmpeg has done', secondsDone, '', 'Invalid data '],
  ['a failure', text => taskErrorMessage(`${text}\n.`), '', 'FileNotFound: '],
  ['a reason within a reason', translateStored, '', '运行错误：'],
  ['a reason with values', translateStored, '无法显示 Velmora 窗口：', '\n请查看 '],
  ['a reason whose words stand elsewhere', translateStored, 'a" must be of type ', ': "'],
  ['a reference', text => resolveVariables(text, {}), '', '${'],
  ['the name of a folder', text => pathToName(`${text}/`), '', 'a'],
  ['a line in Russian', text => splitSubtitleLines([{ start: 0, end: 1, text }]), '', 'да '],
])('%s that has no end holds up nobody', (_, read, begin, again) => {
  const text = begin + again.repeat(1_000_000 / again.length)
  const begun = performance.now()
  read(text)
  expect(performance.now() - begun).toBeLessThan(3000)
})
