import { expect, test } from 'vitest'
import { canTurnBack } from './picture'

/** As ffprobe tells it. */
const matrix = (...rows: string[]) => rows.map((row, place) => `\n0000000${place}: ${row}`).join('')

test.each([
  ['as it is stored', undefined, true],
  ['upright', matrix('0 65536 0', '-65536 0 0', '0 0 1073741824'), true],
  ['upside down', matrix('-65536 0 0', '0 -65536 0', '0 0 1073741824'), true],
  ['mirrored', matrix('-65536 0 0', '0 65536 0', '41943040 0 1073741824'), false],
  ['upright and mirrored', matrix('0 65536 0', '65536 0 0', '0 0 1073741824'), false],
  ['aslant', matrix('46341 46341 0', '-46341 46341 0', '0 0 1073741824'), false],
])(
  'whether the picture of a film that is shown %s can be changed where it is stored',
  (_how, displaymatrix, answer) => {
    const picture = { side_data_list: displaymatrix ? [{ displaymatrix }] : undefined }
    expect(canTurnBack({ picture, covers: [], format: {} })).toBe(answer)
  },
)
