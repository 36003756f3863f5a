/** The kinds of model servers, as their cards and dialogs name them. */
import { mdiApps, mdiCloudOutline, mdiFolderOutline } from '@mdi/js'
import type { ServerRecord } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { isComfyUI } from './record'

const labels: Partial<Record<ServerRecord['type'], TextKey>> = {
  local: 'model.localModel',
  localDir: 'setting.localModelDir',
  remote: 'model.remoteModel',
}

/** Empty for a kind without a name of its own. */
export const typeLabel = ({ type }: ServerRecord) => (labels[type] ? translate(labels[type]) : '')

export function typeIcon(record: ServerRecord) {
  if (record.type === 'remote') return mdiCloudOutline
  return isComfyUI(record) ? mdiApps : mdiFolderOutline
}
