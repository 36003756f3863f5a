import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { MemoryCache } from './cache'
import { CharsetUtil } from './charset'
import { EncodeUtil } from './encode'
import { MimeUtil } from './mime'
import { StrUtil, TimeUtil } from './text'

let root: string
beforeAll(async () => void (root = await mkdtemp(join(tmpdir(), 'velmora-encode-'))))
afterAll(() => rm(root, { recursive: true }))

test('texts come back from every alphabet and cipher', () => {
  expect(EncodeUtil.base32Encode('abc')).toBe('mfrgg')
  expect(EncodeUtil.base32Decode(EncodeUtil.base32Encode('中🎬'))).toBe('中🎬')
  expect(() => EncodeUtil.base32Decode('Mfrgg')).toThrow('Invalid Base32 character: M')
  expect(EncodeUtil.base64Decode(EncodeUtil.base64Encode('中?>').replaceAll('+', '-').replaceAll('/', '_'))).toBe(
    '中?>',
  )
  expect(EncodeUtil.md5('abc')).toBe('900150983cd24fb0d6963f7d28e17f72')
  const key = '0123456789abcdef'
  expect(EncodeUtil.aesEncode('abc', key)).toBe('HSWCHD4xHuotTdhjOiXBtQ==')
  expect(EncodeUtil.aesDecode(EncodeUtil.aesEncode('中🎬', key), key)).toBe('中🎬')
  expect(() => EncodeUtil.aesDecode(EncodeUtil.aesEncode('abc', key), key.slice(1))).toThrow()
})

test('a packed result comes back under its name', async () => {
  const path = join(root, 'clip.final 中.mp4')
  const bytes = Buffer.from(Array.from({ length: 200_001 }, (_, i) => i % 251))
  await writeFile(path, bytes)
  const packed = await EncodeUtil.fileXzipEncode(path)
  expect(packed).toBe(join(root, 'clip.final 中.xzip'))
  await rm(path)
  expect(await EncodeUtil.fileXzipDecode(packed)).toBe(path)
  expect((await readFile(path)).equals(bytes)).toBe(true)
  expect(await EncodeUtil.fileXzipDecode(path)).toBe(path)
})

test('a damaged packed result writes nothing', async () => {
  const packed = (header: object | string, length?: number) => {
    const text = Buffer.from(typeof header === 'string' ? header : EncodeUtil.base64Encode(JSON.stringify(header)))
    const start = Buffer.alloc(4)
    start.writeUInt32LE(length ?? text.length)
    return Buffer.concat([start, text, Buffer.from('payload')])
  }
  const path = join(root, 'bad.xzip')
  const cases: [Buffer, string][] = [
    [Buffer.alloc(3), 'insufficient data for metadata length'],
    [packed({}, 0xffffffff), 'incomplete metadata'],
    [packed('not json'), 'corrupted metadata'],
    [packed({ format: 'mp4', key: '' }), 'corrupted metadata'],
    [packed({ format: '/../../x', key: 'k' }), 'corrupted metadata'],
  ]
  for (const [bytes, fault] of cases) {
    await writeFile(path, bytes)
    await expect(EncodeUtil.fileXzipDecode(path)).rejects.toThrow(`Invalid xzip file: ${fault}`)
  }
  expect((await readdir(root)).filter(name => name.startsWith('bad'))).toEqual(['bad.xzip'])
  const error = vi.fn()
  await writeFile(path, packed({ size: 99, key: 'k'.repeat(100_000) }))
  expect(await EncodeUtil.fileXzipDecode(path, { error })).toBe(join(root, 'bad'))
  expect(error).toHaveBeenCalledOnce()
})

test('hashes, times and sizes as text', () => {
  expect([StrUtil.hashCode(''), StrUtil.hashCode('a')]).toEqual(['0', '00000061'])
  expect(StrUtil.hashCode('polygenelubricants')).toBe('80000000')
  expect(StrUtil.hashCodeWithDuplicateCheck('a', ['00000061'])).toMatch(/^(?!00000061)[\da-f]{8}$/)
  expect(TimeUtil.format('2026-01-02 03:04:05', 'YYYYMMDD_HHmmss_SSS Day')).toBe('20260102_030405_000 Day')
  expect(TimeUtil.timestampDayStart('2026-01-02 15:00:00')).toBe(new Date(2026, 0, 2).getTime() / 1000)
  expect(TimeUtil.replacePattern('{year}-{name}')).toBe(`${new Date().getFullYear()}-{name}`)
  expect([1023, 1536, 3 * 1024 ** 3].map(MimeUtil.formatSize)).toEqual(['1023B', '1.50KB', '3.00GB'])
})

test('character sets and content types are recognised', async () => {
  const gbk = Buffer.from([0xc4, 0xe3, 0xba, 0xc3, 0xa3, 0xac, 0xca, 0xc0, 0xbd, 0xe7])
  expect(CharsetUtil.bufferToUtf8(gbk)).toBe('你好，世界')
  expect(CharsetUtil.detect(Buffer.from('你好，世界'))).toBe('UTF-8')
  expect(CharsetUtil.convert('ä½\u00a0å¥½', 'utf8', 'latin1')).toBe('你好')
  expect(() => CharsetUtil.bufferToUtf8(Buffer.alloc(0))).toThrow()
  expect([MimeUtil.getMimeByExt('.PNG'), MimeUtil.getMimeByPath('a.b/c.constructor', 'none')]).toEqual([
    'image/png',
    'none',
  ])
  expect(MimeUtil.base64ToBuffer(`data:image/png;base64,${MimeUtil.bufferToBase64(gbk)}`)).toEqual(gbk)
  await writeFile(join(root, 'digest'), 'abc')
  expect(await MimeUtil.md5(join(root, 'digest'))).toBe('900150983cd24fb0d6963f7d28e17f72')
})

test('a kept value is forgotten after its lifetime', () => {
  vi.useFakeTimers({ now: 10_900 })
  MemoryCache.set('status', 'task', 0, 1)
  expect(MemoryCache.get('status', 'task')).toBe(0)
  vi.setSystemTime(11_000)
  expect(MemoryCache.get('status', 'task')).toBeNull()
  vi.useRealTimers()
})
