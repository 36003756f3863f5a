/** A workflow of ComfyUI that no other page is made for. */
import { translate } from '../../../app/lang'
import { hubSaveResultFiles } from '../../../app/lib/hub'
import { defineModelTask } from '../../../app/model/defineModelTask'

export const generalComfyUI = defineModelTask({
  biz: 'GeneralComfyUI',
  input: async ({ modelConfig: { param } }) => ({ functionName: 'general', param }),
  failure: () => translate('general.comfyui.runFail'),
  result: data => hubSaveResultFiles(data),
})
