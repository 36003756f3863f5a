/** A service that runs language models, and its models. */
export interface ProviderModel {
  /** How the service calls it. */
  id: string
  provider: string
  name: string
  /** The heading under which it is listed. */
  group: string
  type: 'text'
  caps: { vision?: boolean; tools?: boolean }
  enabled: boolean
  /** Added by the user, in an earlier life of the page. */
  editable?: boolean
  /** What it costs of the account's energy, compared with others. */
  rate?: unknown
  cost?: unknown
}

export interface ModelProvider {
  id: string
  /** The protocol that it speaks. */
  type: string
  title: string
  /** Not one that the user has added. */
  isSystem: boolean
  apiUrl: string
  websites: { official?: string; docs?: string; models?: string }
  data: {
    apiKey: string
    /** The user's own address; it wins over `apiUrl`. */
    apiHost: string
    models: ProviderModel[]
    enabled: boolean
  }
}

/** The provider that comes with the account in the cloud, and needs no key. */
export const buildIn = 'buildIn'
