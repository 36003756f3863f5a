/** Tasks in which a model makes an image or a video from a prompt. */
import { hubSaveMade } from '../lib/hub'
import { defineRunner, pass, retry, type Runner } from '../task/defineRunner'
import type { imageToImageCall, imageToVideoCall, textToImageCall, textToVideoCall } from './call'
import { neededServer } from './server'

type GenerationCall =
  typeof textToImageCall | typeof imageToImageCall | typeof textToVideoCall | typeof imageToVideoCall

/** The task holds what the model is given, and under the name of its function the chosen server. */
export function defineGeneration(
  biz: string,
  functionName: string,
  media: 'image' | 'video',
  call: GenerationCall,
): Runner {
  const runner = defineRunner<Record<string, any>, { Prepare: void; Generate: Record<string, string> }>({
    biz,
    steps: {
      Prepare: pass,
      async Generate({ ask, record }) {
        const { [functionName]: server, ...inputs }: any = ask
        const made = await call(biz, record.id, server, record.result, inputs, { cache: false })
        return made.type === 'retry' ? retry : { [media]: await hubSaveMade(made.url) }
      },
    },
    result: ({ Generate }) => ({ url: Generate[media] }),
    outputs: { [media]: 'url' },
  })
  return { ...runner, needs: bizId => neededServer(bizId, functionName) }
}
