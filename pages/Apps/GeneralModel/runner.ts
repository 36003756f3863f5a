/** A function of a model that no other page is made for. */
import { translate } from '../../../app/lang'
import { hubSaveResultFiles } from '../../../app/lib/hub'
import { defineModelTask } from '../../../app/model/defineModelTask'

export const generalModel = defineModelTask({
  biz: 'GeneralModel',
  input: async ({ modelConfig: { param, funcName } }) => ({ functionName: 'general', param, funcName }),
  failure: () => translate('general.runFail'),
  result: (data, { modelConfig }) => hubSaveResultFiles(data, modelConfig.resultDef),
})
