/** A function of a model that no other page is made for. */
import { translate } from '../../../app/lang'
import { hubSaveResultFiles } from '../../../app/lib/hub'
import { defineModelTask } from '../../../app/model/defineModelTask'
import { TaskService } from '../../../app/task/service'

export const generalModel = defineModelTask({
  biz: 'GeneralModel',
  input: async ({ modelConfig: { param, funcName } }) => ({ functionName: 'general', param, funcName }),
  failure: () => translate('general.runFail'),
  result(answer, { id, modelConfig }) {
    const keepRest = (data: object) => TaskService.update(id, { jobResult: { data: { data } } })
    return hubSaveResultFiles(answer, modelConfig.resultDef, keepRest)
  },
})
