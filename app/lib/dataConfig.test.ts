/*
 * Checks what a synthesis gets to read. `speak` stores the default entries with the test's own
 * behind them, then sends the texts through the function, which takes its table from storage.
 */
import '../../test/mapi'
import { expect, test } from 'vitest'
import { applySoundGenerateReplaceContent, defaultSoundGenerateReplaceContent } from './dataConfig'

async function speak(ownEntries: object[], texts: string[]) {
  await $mapi.storage.set('data', 'SoundGenerateReplaceContent', [...defaultSoundGenerateReplaceContent, ...ownEntries])
  return Promise.all(texts.map(text => applySoundGenerateReplaceContent(text)))
}

test('whole numbers are Chinese in Chinese texts only, and digits where the user spells them', async () => {
  const spoken = {
    'I have 3 cats and 10 dogs': 'I have 3 cats and 10 dogs',
    '2': '二',
    '10元买3个apple。': '十元买三个apple。',
    '2024年用3.5元，8:30买MP3，占10%': '2024年用3.5元，8:30买MP3，占10%',
    '8：30后3～5天，10℃，占10％': '8：30后3～5天，10℃，占10％',
    'GPU 3': '$&显卡 3',
  }
  // `$&` has to come out as it is, not as the matched text. The 3 stays a digit because the
  // language is judged before GPU is replaced.
  expect(await speak([{ key: 'GPU', value: '$&显卡' }], Object.keys(spoken))).toEqual(Object.values(spoken))
  const countdown = (last: string) => applySoundGenerateReplaceContent('3', `3\n${last}`)
  expect([await countdown('Go!'), await countdown('开始！')]).toEqual(['3', '三'])
  // An own entry for one digit turns on spelling, also in English texts. The entry for 1 comes
  // before that for 10, hence 一零.
  expect(await speak([{ key: '0', value: '零' }], ['2024年', '10 cats'])).toEqual(['二零二四年', '一零 cats'])
})
