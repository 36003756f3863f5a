/** The providers of language models and all that changes them, and the one way to ask a model. */
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { isRecord, textOf } from '../../contract/data'
import { faultText } from '../../contract/fault'
import type { Result } from '../../contract/record'
import { onLocaleChange, translate, waitLocaleReady } from '../lang'
import { Dialog } from '../lib/dialog'
import { taskErrorMessage } from '../lib/error'
import { StringUtil } from '../lib/text'
import { useUserStore } from '../user/store'
import { ChatClient, type ChatConfig, type ChatOption, type ChatResult } from './chat'
import { createProviderStorage } from './storage'
import { buildInProvider, userProvider, withoutTwins } from './list'
import { buildIn, type ModelProvider, type ProviderModel } from './provider'

/**
 * The signal and time limit go on to the client; the loading flag is kept back by the chat method,
 * which alone acts on it.
 */
interface ChatControl extends Pick<ChatConfig, 'signal' | 'timeLimit'> {
  /** Shows that the answer is awaited. */
  loading?: boolean
}

/**
 * The id names the model and is never changed by it; of the other members, an edit overwrites just
 * those given.
 */
type ModelChange = Partial<Pick<ProviderModel, 'name' | 'group' | 'caps' | 'enabled'>> & { id: string }

const failed = (msg: string): Result => ({ code: -1, msg })

/**
 * The page opens three seconds after the call, so the message that each caller gives comes first.
 * Nothing waits for the opening.
 */
function openRecharge() {
  setTimeout(() => void $mapi.user.open({ readyParam: { page: 'ChargeQIRNU' } }), 3000)
}

export const useModelStore = defineStore('model', () => {
  const user = useUserStore()
  const providers = ref<ModelProvider[]>([])
  /** Why the stored keys are missing. */
  const keyProblem = ref('')
  // Storage gets a function rather than the array, because loading and deleting replace the whole
  // array and an old reference would go stale.
  const storage = createProviderStorage(() => providers.value)
  let isReady = false
  // Counts the changes, so that a load can tell whether one was made while it was reading.
  let changes = 0

  // Loading

  /** Reads everything anew. What the user changes meanwhile is written first. */
  async function init() {
    await waitLocaleReady()
    for (;;) {
      // What could not be written would be lost here.
      if (!(await storage.flush())) return
      // An edit made during the read raises the count, say from 4 to 5. What was read is then
      // older than the screen, so it is dropped and the next round writes the edit before it reads
      // again. Only an accepted read is taken over.
      const before = changes
      const { providers: list, stored, problem, take } = await storage.read()
      if (changes !== before) continue
      take()
      const service = user.data.qirnu
      const hasService = Array.isArray(service?.models)
      // The built-in provider comes first, and only while the account carries an array of models;
      // otherwise the list holds the stored ones alone.
      providers.value = hasService ? [buildInProvider(service, stored), ...list] : list
      keyProblem.value = problem
      return
    }
  }

  // Errors end in the log, so the first load resolves even when reading failed, and whoever waits
  // for it goes on with the list as it stands.
  const reload = () => init().catch(error => $mapi.log.error('Model.Init.Error', faultText(error)))
  const loaded = reload().then(() => (isReady = true))
  watch(() => user.data, reload, { deep: true })
  onLocaleChange(reload)

  // Changing

  const find = (id: string) => providers.value.find(provider => provider.id === id)
  const findModel = (provider: ModelProvider, id: string) => provider.data.models.find(model => model.id === id)

  function save() {
    changes++
    storage.save()
  }

  /** Changes at once, as a field needs it that the user types in; only the first list is waited for. */
  async function edit(id: string, work: (provider: ModelProvider) => void) {
    // Awaiting even a settled promise puts the rest off to a later microtask, so after the first
    // load the wait is skipped altogether.
    if (!isReady) await loaded
    const provider = find(id)
    // An unknown id changes nothing and causes no save.
    if (!provider) return
    work(provider)
    save()
  }

  async function add({ id, type, title }: { id?: string; type: string; title: string }) {
    if (!isReady) await loaded
    providers.value.unshift(userProvider(id || StringUtil.random(8), type, title))
    save()
  }

  async function providerDelete(id: string) {
    if (!isReady) await loaded
    providers.value = providers.value.filter(provider => provider.id !== id)
    storage.forget(id)
    save()
  }

  /** Sets a member that is there already, such as "data.apiKey". */
  const change = (id: string, path: string, value: unknown) =>
    edit(id, provider => {
      // For "data.apiKey" the walk goes over "data" and then sets "apiKey" there. A name that is
      // missing on the way turns the target into null, which it stays, so nothing is set.
      // Inherited names such as "constructor" don't count as present.
      const names = path.split('.')
      const last = names.pop()!
      let target: any = provider
      for (const name of names) target = isRecord(target) && Object.hasOwn(target, name) ? target[name] : null
      if (isRecord(target) && Object.hasOwn(target, last)) target[last] = value
    })

  const modelAdd = (id: string, model: ModelChange) =>
    edit(id, ({ data }) => {
      // A model added without name, group or caps gets empty ones, and it starts enabled at the
      // head of the list.
      const { name = '', group = '', caps = {} } = model
      data.models.unshift({ id: model.id, provider: id, name, group, type: 'text', caps, enabled: true })
    })

  const modelDelete = (id: string, modelId: string) =>
    edit(id, ({ data }) => {
      const place = data.models.findIndex(model => model.id === modelId)
      // Without this check an unknown id would give -1, and splice would remove the last model.
      if (place >= 0) data.models.splice(place, 1)
    })

  const modelEdit = (id: string, { id: modelId, ...values }: ModelChange) =>
    edit(id, provider => {
      // The id has been split off from the values, so the assignment cannot rename the model.
      const model = findModel(provider, modelId)
      if (model) Object.assign(model, values)
    })

  // Asking

  /** The models that the user may choose. */
  const enabledModels = () =>
    providers.value
      .filter(({ data }) => data.enabled)
      .flatMap(({ id, title, isSystem, data }) =>
        withoutTwins(data.models)
          .filter(({ enabled }) => enabled)
          .map(model => ({
            id: `${id}|${model.id}`,
            providerId: id,
            /** The name of its tile. */
            providerLogo: isSystem ? title : '',
            providerTitle: title,
            modelId: model.id,
            modelName: model.name,
            modelType: model.type,
            caps: model.caps,
          })),
      )

  /** The account's key may have changed since the list was made. */
  function refreshBuildIn() {
    const provider = find(buildIn)
    // Written straight to the provider, not through an edit, so it neither counts as a change nor
    // asks for a save.
    if (provider && user.data.qirnu) provider.data.apiKey = textOf(user.data.qirnu.apiKey)
  }

  /** The user reads why, whatever part of the application has asked the model, and can do something about it. */
  function refuse(msg: string) {
    Dialog.tipError(msg)
    return { msg }
  }

  // Checks run in order: first load, fresh key, selection, provider, credit, model. A missing
  // selection or credit is also shown to the user, while an unknown provider or model comes back
  // only as a message.
  async function resolveModel(
    id: string,
    modelId: string,
  ): Promise<{ provider?: ModelProvider; model?: ProviderModel; msg?: string }> {
    if (!isReady) await loaded
    refreshBuildIn()
    if (!id || !modelId) return refuse(translate('hint.selectModel'))
    const provider = find(id)
    if (!provider) return { msg: 'provider not found' }
    if (id === buildIn && !provider.apiUrl) {
      openRecharge()
      return refuse(translate('error.energyInsufficient'))
    }
    const model = findModel(provider, modelId)
    return model ? { provider, model } : { msg: 'model not found' }
  }

  // The additional settings are spread last, so they would win over the provider's own.
  const ask = ({ type, apiUrl, data }: ModelProvider, modelId: string, prompt: string, option: ChatOption, more = {}) =>
    ChatClient.chat(prompt, option, { type, modelId, apiUrl, apiHost: data.apiHost, apiKey: data.apiKey, ...more })

  /** Failures come back as results. The content is what the model has written, whatever that is. */
  async function chat(
    id: string,
    modelId: string,
    prompt: string,
    option: ChatOption = {},
    { loading = false, ...control }: ChatControl = {},
  ): Promise<ChatResult> {
    const { provider, model, msg = '' } = await resolveModel(id, modelId)
    // Every refusal lacks the provider or the model, so this one check covers them all.
    if (!provider || !model) return failed(msg)
    if (loading) Dialog.loadingOn()
    try {
      // The await matters: returning the bare promise would let a rejection slip past the catch
      // and would end the loading display before the answer is there.
      return await ask(provider, model.id, prompt, option, control)
    } catch (error) {
      return failed(modelErrorMessage(error, provider))
    } finally {
      if (loading) Dialog.loadingOff()
    }
  }

  /** Asks a short question and tells how it went. */
  async function test(id: string, modelId: string) {
    refreshBuildIn()
    const provider = find(id)
    const model = provider && findModel(provider, modelId)
    if (!model) return
    Dialog.loadingOn(translate('common.testing'))
    try {
      const { code, msg } = await ask(provider, model.id, '你是什么模型，简短回答', {})
      // A failure may come as a result with a code other than 0 or as a rejection; throwing the
      // message leads both through the same wording below.
      if (code) throw msg
      Dialog.tipSuccess(translate('common.testSuccess'))
    } catch (error) {
      Dialog.tipError(`${translate('common.testFailed')} ${modelErrorMessage(error, provider)}`)
    } finally {
      Dialog.loadingOff()
    }
  }

  return {
    providers,
    keyProblem,
    init,
    // Hands out the promise of the first load and starts no new one, unlike init, which reads
    // again and may reject.
    waitInit: () => loaded,
    enabledModels,
    add,
    edit: ({ id, ...values }: Pick<ModelProvider, 'id' | 'title' | 'type'>) =>
      edit(id, provider => void Object.assign(provider, values)),
    change,
    providerDelete,
    modelAdd,
    modelDelete,
    modelEdit,
    chat,
    test,
  }
})

function modelErrorMessage(error: unknown, provider: ModelProvider) {
  // Matches both "insufficient_quota" and "insufficient_user_quota", but only for the built-in
  // provider, since the recharge page concerns the account. The same text from another provider is
  // worded like any other error.
  if (provider.id === buildIn && /insufficient_(user_)?quota/.test(faultText(error))) {
    openRecharge()
    return translate('error.energyInsufficient')
  }
  return taskErrorMessage(error)
}
