/** The application's folders as this page knows them: unknown until the host has told them. */
import type { AppEnv } from '../contract/record'

type Paths = Omit<AppEnv, 'isInit'>

export interface PageEnv {
  record: AppEnv
  /** Resolves with the record once the folders are known. */
  known: Promise<AppEnv>
  adopt(paths: Paths): void
}

export function createPageEnv(): PageEnv {
  // Null, not empty, so that joining a path to an unknown folder fails instead of naming a wrong place.
  const unknown = null as unknown as string
  const record: AppEnv = {
    isInit: false,
    appRoot: unknown,
    appData: unknown,
    userData: unknown,
    dataRoot: unknown,
    dataRootDefault: unknown,
  }
  let tell: (record: AppEnv) => void
  const known = new Promise<AppEnv>(resolve => (tell = resolve))
  return {
    record,
    known,
    adopt({ appRoot, appData, userData, dataRoot, dataRootDefault }) {
      Object.assign(record, { isInit: true, appRoot, appData, userData, dataRoot, dataRootDefault })
      tell(record)
    },
  }
}
