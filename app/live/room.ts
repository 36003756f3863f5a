/** The room on a streaming platform that a live watches. */
import { ref } from 'vue'
import { webAddress } from '../../contract/data'
import { faultText } from '../../contract/fault'
import { translate } from '../lang'
import { DataStorageService } from '../lib/dataStorage'
import { Dialog } from '../lib/dialog'

interface RoomEvent {
  type: string
  data: Record<string, unknown>
}

/** What of a room's event the live server is told. */
const forwarded: Record<string, string[]> = {
  Enter: ['username'],
  Like: ['username'],
  Comment: ['content', 'username'],
}

/** Characters that a room may send in a minute. No room in which people talk comes near. */
const mostInMinute = 5_000_000

/** Answers whether more may be kept. The user hears once a minute that it is too much. */
function createLimit() {
  let minute = 0
  let sent = 0
  return (data: object) => {
    const now = Math.floor(Date.now() / 60_000)
    if (now !== minute) sent = 0
    minute = now
    const before = sent
    sent += JSON.stringify(data).length
    if (sent > mostInMinute && before <= mostInMinute) Dialog.tipError(translate('live.roomFloods'))
    return sent <= mostInMinute
  }
}

/** Keeps all that happens in the room, and tells the live server what it answers. The latest event is given back. */
export function listenToRoom(fireEvent: (type: string, data: object) => Promise<unknown>) {
  const latest = ref<RoomEvent | null>(null)
  const isBearable = createLimit()
  const note = (error: unknown) => $mapi.log.error('Live.Event.Error', faultText(error))

  __page.onBroadcast('MonitorEvent', ({ type, data }: RoomEvent) => {
    if (!isBearable(data)) return
    latest.value = { type, data }
    DataStorageService.add('LiveEvent', { title: type, content: data }).catch(note)
    if (!Object.hasOwn(forwarded, type)) return
    const told = Object.fromEntries(forwarded[type].map(name => [name, data[name]]))
    fireEvent(type, told).catch(note)
  })
  return latest
}

export async function openRoom(address: string) {
  // People copy addresses without their beginning.
  const url = address.includes('://') ? address : `https://${address}`
  if (!address) return Dialog.tipError(translate('live.setLiveRoomAddressFirst'))
  // The browser opens nothing else there.
  if (!webAddress(url)) return Dialog.tipError(translate('error.noWebAddress', { address }))
  await $mapi.app.windowOpen('monitor', {
    title: translate('live.listeningTitle'),
    width: 1300,
    height: 800,
    url,
    script: 'server/live_monitor_script',
    broadcastPages: 'main',
  })
}
