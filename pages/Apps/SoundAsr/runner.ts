/** A model writes down what is said. */
import { heardRecords } from '../../../app/model/call'
import { defineModelTask } from '../../../app/model/defineModelTask'

export const soundAsr = defineModelTask({
  biz: 'SoundAsr',
  input: async ({ param, modelConfig }) => ({ functionName: 'asr', param, audio: modelConfig.audio }),
  failure: () => 'SoundAsr run fail',
  // An answer without data passes undefined on to `heardRecords` instead of throwing here.
  result: async data => ({ records: heardRecords(data?.records) }),
  outside: { model: ({ serverKey }) => ({ functionName: 'asr', serverKey }) },
})
