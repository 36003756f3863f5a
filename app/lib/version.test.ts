/*
 * Tries rules against 2.5.0: parts compare as numbers, so 2.10 is newer, and an empty rule fits.
 */
import { expect, test } from 'vitest'
import { VersionUtil } from './version'

test.each([
  ['*', true],
  ['', true],
  ['2.5', true],
  ['2.4', false],
  ['>=2.5.0', true],
  ['>= 2.10.0', false],
  ['>2.5.0', false],
  ['>2.4.9', true],
  ['<2.10', true],
  ['<=2.4', false],
])('version 2.5.0 and the rule "%s"', (rule, fits) => {
  expect(VersionUtil.match('2.5.0', rule)).toBe(fits)
})
