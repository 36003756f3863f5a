/** The package that answers each model function with what its setting says, known to the pages under test. */
import { resolve } from 'node:path'
import { useServerStore } from '../app/server/store'

export const nineKey = 'nine|1.0.0'

export const setAnswers = (answers: Record<string, object>) => useServerStore().updateSetting(nineKey, answers)

export async function addNine(answers: Record<string, object> = {}) {
  const servers = useServerStore()
  await servers.waitReady()
  await servers.add({
    key: nineKey,
    name: 'nine',
    title: 'Nine',
    version: '1.0.0',
    type: 'localDir',
    autoStart: true,
    functions: [],
    localPath: resolve('test/packages/nine'),
    settings: [],
    setting: answers,
    config: {},
  })
}
