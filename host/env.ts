/** The host's own record of its folders, filled once at start-up. */
import type { AppEnv } from '../contract/record'

export const appEnv: AppEnv = {
  isInit: false,
  appRoot: '',
  appData: '',
  userData: '',
  dataRoot: '',
  dataRootDefault: '',
}

export const packaged = () => process.env.IS_PACKAGED === 'true'
