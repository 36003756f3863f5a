import type { NodeScheduler } from '../../scheduler'
import { putFile } from '../FileCopy/target'

export const fileMoveScheduler: NodeScheduler = {
  run: putFile((...args) => $mapi.file.rename(...args), { done: '移动成功', failed: '移动错误' }),
}
