import { mdiDiceMultiple } from '@mdi/js'
import { translate } from '../../../lang'
import type { WorkflowNodeDefinition } from '../../definition'
import { settings } from '../../settings'
import RandomValueForm from './RandomValueForm.vue'
import type { RandomValueData } from './schedule'

export const randomValue: WorkflowNodeDefinition = {
  type: 'RandomValue',
  title: '随机值',
  description: '生成随机值输出',
  icon: mdiDiceMultiple,
  color: '#d946ef',
  inputFields: [],
  outputFields: [{ type: 'text', name: 'Value' }],
  ...settings<RandomValueData>({
    title: '配置随机值',
    describe: ({ values }) =>
      values?.length ? values.map(value => value || translate('空')) : [translate('没有配置')],
    form: RandomValueForm,
  }),
}
