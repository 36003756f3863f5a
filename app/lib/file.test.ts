/*
 * Checks the ways between paths, addresses, file names and bytes, mostly as tables of an input and
 * its expected result.
 */
import '../../test/mapi'
import { expect, test } from 'vitest'
import { FileUtil, mediaAddress, titleToFileName } from './file'

// In a plain path `%`, `#` and `?` are encoded, since an address would read them as an escape, a
// fragment or a query. A source that has its scheme already must not be encoded twice.
test.each([
  ['/data/a b.mp4', 'file:///data/a b.mp4'],
  ['/data/50% #1?.mp4', 'file:///data/50%25 %231%3F.mp4'],
  ['C:\\clips\\a.mp4', 'file://C:\\clips\\a.mp4'],
  ['file:///data/a%20b.mp4', 'file:///data/a%20b.mp4'],
  ['file://file:///data/a.mp4', 'file:///data/a.mp4'],
  ['https://example.org/a.mp4?b#c', 'https://example.org/a.mp4?b#c'],
  ['', ''],
])('%s plays from %s', (source, address) => {
  expect(mediaAddress(source)).toBe(address)
})

// The slash before a drive letter goes, and a `%` that begins no valid escape leaves the path
// undecoded.
test.each([
  ['file:///C:/a%20b.wav', 'C:/a b.wav'],
  ['file:///home/u/a.wav', '/home/u/a.wav'],
  ['file:///home/50%.wav', '/home/50%.wav'],
  ['https://example.org/a%20b', 'https://example.org/a%20b'],
])('the path of %s is %s', (address, path) => {
  expect(FileUtil.urlToPath(address)).toBe(path)
})

// The limit of 255 counts bytes: 83 characters of 3 bytes and `.mp4` make 253, and one more would
// make 256. The title is cut, never the extension.
test.each([
  ['Second coast, opening line', '/hub/a.wav', 'Second coast, opening line.wav'],
  ['../../.bashrc', '/hub/a.wav', '.._.._.bashrc.wav'],
  ['C:\\a|b\n?', '/hub/v2.0/a.tar.gz', 'C__a_b__.gz'],
  ['灯'.repeat(100), '/hub/a.mp4', `${'灯'.repeat(83)}.mp4`],
  ['', 'https://example.org/a.mp3?b=c.d', 'EMPTY.mp3'],
])('the title "%s" of %s is saved as "%s"', (title, file, name) => {
  expect(titleToFileName(title, file)).toBe(name)
})

test('bytes become a file and a data address, and have their sum', async () => {
  const file = FileUtil.blobToFile(FileUtil.bufferToBlob(FileUtil.base64ToBuffer('YWJj'), 'wav'), 'a.wav')
  expect([file.name, file.type, await file.text()]).toEqual(['a.wav', 'audio/wav', 'abc'])
  expect(await FileUtil.md5File(file)).toBe('900150983cd24fb0d6963f7d28e17f72')
  expect(await FileUtil.md5File(new Blob([]))).toBe('d41d8cd98f00b204e9800998ecf8427e')
})
