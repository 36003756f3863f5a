import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { outputDecoder } from './output'

test('a stream may change between UTF-8 and the code page, cut inside characters', () => {
  const bytes = Buffer.concat([iconv.encode('中文', 'cp936'), Buffer.from('ok 数字\n'), iconv.encode('路径', 'cp936')])
  for (const cuts of [
    [4, 14],
    [1, 3, 4, 9, 14, 15],
  ]) {
    const decode = outputDecoder('cp936')
    const pieces = [0, ...cuts].map((cut, i) => decode(bytes.subarray(cut, cuts[i] ?? bytes.length)))
    expect(pieces.join('') + decode()).toBe('中文ok 数字\n路径')
  }
})
