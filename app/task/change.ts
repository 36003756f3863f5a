/** Who wants to know when a task changes. */

/** "running", "success", "fail", "requestCancel", "change" (progress), or whatever a task kind fires. */
export type ChangeType = string

export type ChangeListener = (bizId: number, type: ChangeType, biz: string | null) => void

let listeners: { biz: string | null; listener: ChangeListener }[] = []

/** Without a kind the listener hears of every task. */
export function onChange(biz: string | null, listener: ChangeListener) {
  listeners = [...listeners, { biz, listener }]
}

export function offChange(biz: string | null, listener: ChangeListener) {
  const place = listeners.findIndex(one => one.biz === biz && one.listener === listener)
  listeners = listeners.filter((_, index) => index !== place)
}

export function fireChange({ biz, bizId }: { biz: string | null; bizId: number | string }, type: ChangeType) {
  for (const one of listeners) {
    if (one.biz !== null && one.biz !== biz) continue
    try {
      one.listener(Number(bizId), type, biz)
    } catch (error) {
      console.error('Task.Change.Error', error)
    }
  }
}
