/** The providers as the application knows them, with what the user has stored about them and what the account brings. */
import { listOf, recordOf, recordsOf, textOf } from '../../contract/data'
import { AppConfig } from '../../contract/config'
import { translate, translateText, type TextKey } from '../lang'
import { pageTexts } from '../../texts/pages'
import { modelPresets } from './modelPresets'
import { systemProviders } from './systemProviders'
import { buildIn, type ModelProvider, type ProviderModel } from './provider'

const emptyData = (): ModelProvider['data'] => ({ apiKey: '', apiHost: '', models: [], enabled: false })

const systemProvider = ({ id, title, apiUrl, websites }: (typeof systemProviders)[number]): ModelProvider => ({
  id,
  type: 'openai',
  title: translateText(title),
  isSystem: true,
  apiUrl,
  websites,
  data: {
    ...emptyData(),
    models: modelPresets(id).map(preset => ({ ...preset, provider: id, type: 'text', enabled: false })),
  },
})

export const userProvider = (id: string, type: string, title: string): ModelProvider => ({
  id,
  type,
  title,
  isSystem: false,
  apiUrl: '',
  websites: { official: '', docs: '', models: '' },
  data: emptyData(),
})

/** The user may add a model that was there already. Only the first is ever asked, so the others are not shown. */
export const withoutTwins = <Model extends { id?: unknown }>(models: Model[]) =>
  models.filter((model, place) => models.findIndex(({ id }) => id === model.id) === place)

/** What keeps the user from choosing one of its models. */
export function obstacleOf({ data }: ModelProvider): TextKey | null {
  if (!data.models.some(({ enabled }) => enabled)) return 'model.noneOn'
  return data.enabled ? null : 'model.providerOff'
}

/** `document` is what `documentOf` has made, in this version or an earlier one. */
export function readProviders(document: Record<string, any>): ModelProvider[] {
  const providers = [
    ...recordsOf(document.userProviders).map(({ id, type, title }) =>
      userProvider(textOf(id), textOf(type, 'openai'), textOf(title)),
    ),
    ...systemProviders.map(systemProvider),
  ]
  const stored = recordOf(document.providerData)
  for (const { id, data } of providers) {
    if (!Object.hasOwn(stored, id)) continue
    const { apiKey, apiHost, enabled, models } = recordOf(stored[id])
    Object.assign(data, { apiKey: textOf(apiKey), apiHost: textOf(apiHost), enabled: !!enabled })
    for (const model of withoutTwins(recordsOf(models))) takeModel(data.models, id, model)
  }
  return providers
}

/** Headings of ours are stored in the language of that time. */
function groupOf(stored: string) {
  const keys = ['model.embeddingGroup', 'model.freeGroup'] as const
  const key = keys.find(key => pageTexts[key].some(text => text === stored))
  return key ? translate(key) : stored
}

function takeModel(models: ProviderModel[], provider: string, stored: Record<string, any>) {
  const id = textOf(stored.id)
  const values = { name: textOf(stored.name), group: groupOf(textOf(stored.group)), enabled: !!stored.enabled }
  const known = models.find(model => model.id === id)
  if (known) Object.assign(known, values, stored.caps && { caps: recordOf(stored.caps) })
  else models.push({ id, provider, ...values, type: 'text', caps: recordOf(stored.caps), editable: true })
}

/** `service` is the account's part for language models; `stored` is what `documentOf` has kept of this provider. */
export function buildInProvider(service: Record<string, any>, stored: Record<string, any>): ModelProvider {
  const known = recordsOf(stored.models)
  const models = listOf(service.models).map((entry): ProviderModel => {
    const { name = entry, caps, rate, cost } = recordOf(entry)
    const id = textOf(name)
    return {
      id,
      provider: buildIn,
      name: id,
      group: translate('model.typeText'),
      type: 'text',
      caps: recordOf(caps),
      enabled: known.find(model => model.id === id)?.enabled ?? true,
      editable: false,
      rate,
      cost,
    }
  })
  const { website } = AppConfig
  return {
    id: buildIn,
    type: 'openai',
    title: '内置模型',
    isSystem: true,
    apiUrl: textOf(service.apiUrl),
    websites: { official: website, docs: website, models: website },
    data: { ...emptyData(), apiKey: textOf(service.apiKey), models, enabled: stored.enabled ?? true },
  }
}

/** What is stored of the providers. Their keys are not. */
export function documentOf(providers: ModelProvider[]) {
  const withoutKey = (data: ModelProvider['data']) => ({ ...data, apiKey: '' })
  return {
    providerData: Object.fromEntries(
      providers.map(({ id, data, apiUrl }) => [id, { ...withoutKey(data), apiUrl: apiUrl || '' }]),
    ),
    userProviders: providers
      .filter(({ isSystem }) => !isSystem)
      .map(provider => ({ ...provider, data: withoutKey(provider.data) })),
  }
}
