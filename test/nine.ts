/** Model packages of this folder, known to the pages under test. */
import { resolve } from 'node:path'
import { useServerStore } from '../app/server/store'

export async function addPackage(name: string, setting: object = {}) {
  const servers = useServerStore()
  await servers.waitReady()
  await servers.add({
    key: `${name}|1.0.0`,
    name,
    title: name[0].toUpperCase() + name.slice(1),
    version: '1.0.0',
    type: 'localDir',
    autoStart: true,
    functions: [],
    localPath: resolve('test/packages', name),
    settings: [],
    setting,
    config: {},
  })
}

/** The one that answers each model function with what its setting says. */
export const addNine = (answers: Record<string, object> = {}) => addPackage('nine', answers)

export const nineKey = 'nine|1.0.0'

export const setAnswers = (answers: Record<string, object>) => useServerStore().updateSetting(nineKey, answers)
