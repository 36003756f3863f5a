/*
 * Runs the reader on whole result objects and compares its groups, each written as one string of
 * "kind value" pairs. The first case has no definitions, so the fixed names are read and the key
 * `other` is left out although it holds an image path. The other two have definitions, which then
 * decide alone what is shown and in which order.
 */
import '../../test/mapi'
import { expect, test } from 'vitest'
import { readGeneralResult } from './generalResult'

const field = (name: string, type: string) => ({ name, type, title: name })

test.each([
  [
    'each file by its kind, then texts',
    {
      result: {
        url: '/a.png',
        files: ['/b.mp4', '', '/c.bin'],
        text: 'words',
        records: [{ text: 'one' }, { at: 1 }],
        other: '/d.png',
      },
      shown: ['image /a.png, video /b.mp4, file /c.bin', 'text words', 'text one, text {"at":1}'],
    },
  ],
  [
    'only what the model has promised',
    {
      result: { text: 'words', lines: ['one', 2], sound: 'https://host/A.MP3?b=c.png' },
      definitions: [field('lines', 'text'), field('sound', 'file'), field('missing', 'text')],
      shown: ['text one\n2', 'audio https://host/A.MP3?b=c.png'],
    },
  ],
  [
    'what names no file as text, also where a file was promised',
    {
      result: { file: 'javascript:alert(1)//a.png', number: 0, files: ['a.png'] },
      definitions: [field('file', 'file'), field('number', 'score'), field('files', 'files')],
      shown: ['text javascript:alert(1)//a.png', 'text 0', 'text a.png'],
    },
  ],
])(
  'a result shows %s',
  (
    _,
    { result, definitions, shown }: { result: object; definitions?: ReturnType<typeof field>[]; shown: string[] },
  ) => {
    const groups = readGeneralResult(result, definitions)
    // Groups without values are gone by now, so the promised field `missing` must leave no empty
    // string in the list.
    expect(groups.map(({ values }) => values.map(({ kind, value }) => `${kind} ${value}`).join(', '))).toEqual(shown)
  },
)
