/** The live: its settings, and the one scene on the live server. */
import { defineStore } from 'pinia'
import { computed, reactive, ref, watch } from 'vue'
import { faultText } from '../../contract/fault'
import type { Result } from '../../contract/record'
import { translate, type TextKey } from '../lang'
import { Dialog } from '../lib/dialog'
import { ObjectUtil } from '../lib/object'
import { throttleByKey } from '../lib/throttle'
import { createTurns } from '../lib/turn'
import { EnumServerStatus } from '../server/record'
import { useServerStore } from '../server/store'
import { defaultConfig, restoreConfig, type LiveConfig } from './config'
import { listenToRoom, openRoom } from './room'
import { buildScene, buildUpdate, sceneId } from './scene'
import { readScene } from './status'
import { listTtsProviders, type TtsProvider } from './ttsProviders'

/** Milliseconds. */
export const pauses = {
  /** Between two looks at the server; shorter while something is about to change. */
  status: 5000,
  change: 1000,
  /** Between two writings of the settings, while they change. */
  save: 500,
  /** Changes of the knowledge within this time reach the live together. */
  update: 30_000,
  /** How long the server may take to answer a request that the user has not made with a click. */
  answer: 10_000,
}

type LiveState = 'stopped' | 'starting' | 'running' | 'stopping' | 'error'

export const useLiveStore = defineStore('live', () => {
  const servers = useServerStore()
  const server = computed(() => servers.records.find(({ functions }) => functions.includes('live')))
  const available = computed(() => server.value?.status === EnumServerStatus.RUNNING)

  const localConfig = reactive<LiveConfig>(defaultConfig())
  const status = ref<LiveState>('stopped')
  /** Why the last start or stop failed, or the live has ended. */
  const statusMsg = ref('')
  const liveStatus = ref(readScene(null))
  /** The server runs but says nothing: what we know of the live may be old. */
  const isSilent = ref(false)

  async function apiRequest(url: string, param: object = {}, option?: { timeout: number }): Promise<Result> {
    if (!server.value) return failed(translate('error.noLiveServerAvailable'))
    if (!available.value) return failed(translate('error.modelServiceNotRunning'))
    const info = await servers.serverInfo(server.value)
    const data = { id: sceneId, result: {}, url, param: ObjectUtil.clone(param) }
    return $mapi.server.callFunctionWithException(info, 'apiRequest', data, option)
  }

  const ttsProviders = ref<TtsProvider[]>([])
  const configUpdate = async () =>
    void (ttsProviders.value = await listTtsProviders(await apiRequest('config', {}, unasked())))

  // What the server says

  let timer: ReturnType<typeof setTimeout>
  /** The latest look; what an earlier one brings is old by now. */
  let look = 0
  /** While the server is told something, what it says may be from before. */
  let isTelling = false

  async function statusUpdate() {
    clearTimeout(timer)
    const own = ++look
    if (!available.value) return noteAbsence()
    const { code, data } = await apiRequest('status', {}, unasked()).catch(failed)
    if (own !== look) return
    isSilent.value = !!code
    if (!code && !isTelling) take(readScene(data?.scenes?.[0]))
    const isChanging = status.value === 'starting' || status.value === 'stopping'
    timer = setTimeout(statusUpdate, isChanging ? pauses.change : pauses.status)
  }

  function take(scene: typeof liveStatus.value) {
    liveStatus.value = scene
    if (scene.status === 'stopped' || scene.status === 'running') status.value = scene.status
  }

  /** Without its server there is no live. */
  function noteAbsence() {
    liveStatus.value = readScene(null)
    isSilent.value = false
    if (status.value === 'stopped') return
    if (server.value?.status === EnumServerStatus.ERROR) {
      status.value = 'error'
      // This says more than the failure of the request that was cut off.
      statusMsg.value = translate('error.modelServiceNotRunning')
    } else if (status.value !== 'error') status.value = 'stopped'
  }

  // The scene

  /** Its changes follow one another: a stop waits for the start before it. */
  const inTurn = createTurns<typeof sceneId>()

  /** Does the work while no look at the server can undo what it sets. */
  const change = (work: () => Promise<void>) =>
    inTurn(sceneId, async () => {
      isTelling = true
      await work().finally(() => {
        isTelling = false
        look++
        clearTimeout(timer)
        // The server may need a moment until it says what it has been told.
        timer = setTimeout(statusUpdate, pauses.change)
      })
    })

  function refuse(key: TextKey, msg: string) {
    // The user has stopped the server meanwhile, and the live with it.
    if (status.value === 'stopped') return
    status.value = 'error'
    statusMsg.value = msg
    Dialog.tipError(`${translate(key)}:${msg}`)
  }

  /** Throws the text that tells the user what is missing. */
  async function start() {
    if (status.value !== 'stopped' && status.value !== 'error') return
    const before = status.value
    status.value = 'starting'
    statusMsg.value = ''
    await change(async () => {
      const scene = await prepare().catch(missing => {
        if (status.value === 'starting') status.value = before
        throw missing
      })
      // A stop has come meanwhile.
      if (status.value !== 'starting') return
      const { code, msg } = await apiRequest('scene/start', { scene }).catch(failed)
      if (code) refuse('service.startFailed', msg)
    })
  }

  async function prepare() {
    const scene = await buildScene(localConfig)
    // For whoever looks into a live that went wrong. It lies where the application was started.
    await $mapi.file
      .write('data-live-last.json', JSON.stringify(scene, null, 2), { mode: 0o600 })
      .catch(error => $mapi.log.error('Live.LastScene.Error', faultText(error)))
    return scene
  }

  async function stop() {
    if (status.value !== 'starting' && status.value !== 'running') return
    status.value = 'stopping'
    await change(async () => {
      const { code, msg } = await apiRequest('scene/stop', { sceneId }).catch(failed)
      if (code) refuse('common.stopFailed', msg)
      else statusMsg.value = ''
    })
  }

  /** Brings what has changed in the knowledge to the live that runs. */
  const update = () =>
    inTurn(sceneId, async () => {
      if (status.value !== 'running') return
      const { code, msg } = await apiRequest('scene/update', { scene: await buildUpdate(localConfig) }).catch(failed)
      if (code) Dialog.tipError(`${translate('error.updateFailed')}:${msg}`)
      else Dialog.tipSuccess(translate('live.knowledgeUpdated'))
    })

  let updateTimer: ReturnType<typeof setTimeout>

  function onKnowledgeUpdate() {
    if (status.value !== 'running') return
    Dialog.tipSuccess(translate('live.knowledgeUpdateHint'))
    clearTimeout(updateTimer)
    updateTimer = setTimeout(() => void update().catch(Dialog.tipError), pauses.update)
  }

  async function talk(text: string) {
    const { code, msg } = await apiRequest('scene/talk', { sceneId, data: { text } })
    if (code) Dialog.tipError(`${translate('common.sendFailed')}:${msg}`)
    else Dialog.tipSuccess(translate('common.sendSuccess'))
  }

  const liveMonitorEvent = listenToRoom((type, data) => apiRequest('scene/event', { sceneId, type, data }, unasked()))

  async function init() {
    Object.assign(localConfig, restoreConfig(await $mapi.storage.get('live', 'config', {})))
    const save = throttleByKey((key: string) => $mapi.storage.set('live', key, localConfig), pauses.save)
    watch(localConfig, () => void save('config'))
    watch(available, isThere => {
      if (isThere) statusMsg.value = ''
      void statusUpdate()
    })
    await statusUpdate()
  }
  const ready = init().catch(error => $mapi.log.error('Live.Init.Error', faultText(error)))

  return {
    server,
    available,
    localConfig,
    status,
    statusMsg,
    liveStatus,
    isSilent,
    liveMonitorEvent,
    ttsProviders,
    configUpdate,
    waitReady: () => ready,
    start,
    stop,
    talk,
    onKnowledgeUpdate,
    startMonitor: () => openRoom(localConfig.config.liveMonitorUrl),
    /** For pages of others. */
    stopMonitor: () => $mapi.app.windowClose('monitor'),
  }
})

const unasked = () => ({ timeout: pauses.answer / 1000 })
const failed = (error: unknown): Result => ({ code: -1, msg: faultText(error) })
