/** The window in which something is paid with a phone. Whoever opens it answers what its page asks. */
import type { PayCode, PaymentRequests, PayStatus } from '../contract/request'
import { answer } from './channels'
import { openPageWindow } from './page-windows'
import { windowByName } from './runtime'

export interface Payment {
  onRefresh(): Promise<PayCode>
  onWatch(): Promise<{ status: PayStatus }>
  onClose(): void
}

/** After this time a payment that has gone well needs no window any more, in milliseconds. */
const thanksTime = 3000

let open: Payment | null = null

export async function openPayment(payment: Payment) {
  // An open window shows an older order.
  await windowByName('payment')?.destroy()
  open = payment
  await openPageWindow('payment', { parent: windowByName('user') ? 'user' : 'main' })
  windowByName('payment')?.on('closed', () => payment.onClose())
}

answer<PaymentRequests>({
  async 'Payment.Event'(from, type) {
    if (!open) throw new Error('Nothing is to be paid')
    if (type === 'refresh') return open.onRefresh()
    if (type !== 'watch') return
    const answer = await open.onWatch()
    if (answer.status === 'Payed') setTimeout(() => void from?.destroy(), thanksTime)
    return answer
  },
})
