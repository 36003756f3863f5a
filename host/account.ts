/** What pages ask of the account, and the windows that it opens. */
import { recordOf, webAddress } from '../contract/data'
import { Fault } from '../contract/fault'
import type { UserRecord } from '../contract/record'
import type { PayCode, PayStatus, UserRequests } from '../contract/request'
import { answer, ask } from './channels'
import { openPageWindow } from './page-windows'
import { openPayment } from './payment'
import { CloudApiClient, UserService } from './user'

/** The cloud knows the order; what it says of it goes to the window as it is. */
async function payOrder(order: string) {
  const ask = async (step: string) => recordOf((await CloudApiClient.post(`app_manager/pay_${step}`, { order })).data)
  await openPayment({
    onRefresh: async () => (await ask('code')) as PayCode,
    onWatch: async () => (await ask('status')) as { status: PayStatus },
    onClose: () => void UserService.refresh(),
  })
}

answer<UserRequests>({
  'user:open': (_from, { readyParam } = {}) =>
    openPageWindow('user', { parent: 'main', ...(readyParam && { readyParam }) }),
  'user:get': UserService.get,
  'user:refresh': UserService.refresh,
  'user:save': (_from, data) => UserService.save(data as Partial<UserRecord>),
  'user:getApiToken': UserService.getApiToken,
  'user:pay': (_from, order) => payOrder(order),
  'user:getWebEnterUrl': (_from, address) => UserService.webEnterUrl(address),
  'user:openWebUrl': (_from, address) => {
    // The request comes from pages of the web, too.
    if (!webAddress(address)) throw new Fault(`Address not allowed: ${address}`)
    return ask('app:openExternal', address)
  },
  'user:apiPost': (_from, api, data, option) => CloudApiClient.post(api, data, option),
})
