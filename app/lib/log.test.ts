/*
 * Checks what is left of a line with control codes and overwritten parts.
 */
import { expect, test } from 'vitest'
import { printedText } from './log'

test.each([
  ['done\r', 'done'],
  ['\r10 %\r\x1b[32m20 %\x1b[0m\x1b[K', '20 %'],
  ['\x1b]0;model\x07  loss [0;1]', '  loss [0;1]'],
  ['', ''],
])('%j shows %j', (line, text) => expect(printedText(line)).toBe(text))
