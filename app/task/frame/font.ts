/** The font of texts in videos, the same on every machine. */
import marks from '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-wght-normal.woff2?url'
import ranges from '@fontsource/noto-sans-sc/unicode.json'

/** Each file holds some of the letters. */
const files = import.meta.glob<string>('../../../node_modules/@fontsource/noto-sans-sc/files/*-400-normal.woff2', {
  query: '?url',
  import: 'default',
  eager: true,
  exhaustive: true,
})

for (const [path, address] of Object.entries(files)) {
  const part = path.match(/noto-sans-sc-(.+)-400/)![1]
  const unicodeRange = (ranges as Record<string, string>)[part] ?? (ranges as Record<string, string>)[`[${part}]`]
  if (unicodeRange) document.fonts.add(new FontFace('Subtitles', `url(${address})`, { unicodeRange }))
}

/** In the other font these are as wide as a Chinese character. */
document.fonts.add(new FontFace('Marks', `url(${marks})`, { unicodeRange: 'U+B7, U+2018-201E, U+2022, U+2026' }))

/** Canvases draw only with what is already there. */
export const loadLetters = (text: string) => document.fonts.load('16px Marks, Subtitles', text)
