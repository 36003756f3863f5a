/** The application's small settings in `config.json`, and an environment map that lives as long as the host. */
import type { ConfigRequests } from '../contract/request'
import type { Settings } from '../contract/setting'
import { answer } from './channels'
import { openDocument } from './document'
import { broadcast } from './event'

const document = openDocument('config.json')
const environment = new Map<string, any>()

/** Changes made here are not broadcast; those that pages ask for are. */
export const config = {
  all: (): Partial<Settings> => document.members(),
  get: <Name extends keyof Settings>(key: Name, fallback?: Settings[Name]): Settings[Name] =>
    document.get(key, fallback),
  set: <Name extends keyof Settings>(key: Name, value: Settings[Name]) => document.set(key, value),
  allEnv: (): Record<string, any> => Object.fromEntries(environment),
  getEnv(key: string, fallback: unknown = null) {
    if (!environment.has(key)) environment.set(key, fallback)
    return environment.get(key)
  },
  setEnv: (key: string, value: unknown) => void environment.set(key, value),
}

answer<ConfigRequests>({
  'config:all': config.all,
  'config:get': (_from, key, fallback) => document.get(key, fallback),
  'config:set': (_from, key, value) => {
    document.set(key, value)
    broadcast('ConfigChange', { key, value })
  },
  'config:allEnv': config.allEnv,
  'config:getEnv': (_from, key, fallback) => config.getEnv(key, fallback),
  'config:setEnv': (_from, key, value) => {
    config.setEnv(key, value)
    broadcast('ConfigEnvChange', { key, value })
  },
})
