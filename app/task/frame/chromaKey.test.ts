import { expect, test } from 'vitest'
import { chromaKey } from './chromaKey'
import { colorWithOpacity } from './color'

test.each([
  ['#00FF00', 0.3, 0.1, [0, 43, 159, 251, 255, 255]],
  ['no colour', 0.3, 0, [0, 255, 255, 255, 255, 255]],
  ['#0f0', 0, 0, [0, 255, 255, 255, 255, 255]],
  ['#0f0', -1, -1, [0, 255, 255, 255, 255, 255]],
  ['', 1, 0, [0, 0, 0, 0, 0, 0]],
])('the key %s with similarity %d and blend %d', (keyColor, similarity, blend, opacity) => {
  const colors = [
    [0, 255, 0],
    [0, 255, 140],
    [0, 255, 160],
    [0, 255, 176],
    [0, 255, 177],
    [255, 0, 0],
  ]
  const pixels = Uint8ClampedArray.from(colors.flatMap(color => [...color, 255]))
  chromaKey(pixels, { keyColor, similarity, blend })
  expect(colors.map((_, i) => pixels[i * 4 + 3])).toEqual(opacity)
})

test.each([
  ['#FFF', 'rgba(255, 255, 255, 0.5)'],
  ['#FFFFFF', 'rgba(255, 255, 255, 0.5)'],
  ['rgb(10,20, 30)', 'rgba(10, 20, 30, 0.5)'],
  ...['rgba(1, 2, 3, 1)', '#ffff', 'red', 'rgb(1, 2)'].map(color => [color, color]),
])('half of %s is %s', (color, half) => expect(colorWithOpacity(color, 0.5)).toBe(half))
