import type { NodeScheduler } from '../../scheduler'
import { putFile } from './target'

export const fileCopyScheduler: NodeScheduler = {
  run: putFile((...args) => $mapi.file.copy(...args), { done: '复制成功', failed: '复制错误' }),
}
