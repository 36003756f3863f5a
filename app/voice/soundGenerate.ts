/** A model says a text. */
import { applySoundGenerateReplaceContent } from '../lib/dataConfig'
import { speechInput } from '../model/call'
import { defineModelTask, keepUrl } from '../model/defineModelTask'
import { outsideSpeech } from './outside'

export const soundGenerate = defineModelTask({
  biz: 'SoundGenerate',
  // `text` comes after the spread, so the text with its replacements wins over one from
  // `speechInput`. The result is a promise, because the replacing has to be awaited first.
  input: async ({ modelConfig }) => ({
    ...speechInput(modelConfig as Parameters<typeof speechInput>[0]),
    idName: modelConfig.type,
    text: await applySoundGenerateReplaceContent(modelConfig.text),
  }),
  failure: () => 'SoundGenerate fail',
  result: keepUrl,
  outside: outsideSpeech,
})
