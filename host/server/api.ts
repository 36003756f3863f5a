/** The toolkit that every model-server module gets as its `ServerApi`, a package's own `server.js` included. */
import type { Client, handle_file } from '@gradio/client'
import { EncodeUtil } from '../../service/encode'
import { platformArch, platformName } from '../../service/platform'
import { event } from '../event'
import { file, shell } from '../services'
import { availablePort, env, getPathEnv, setExtraEnv } from './environment'
import {
  extractResultFromLogs,
  launcherCancel,
  launcherPrepareConfigJson,
  launcherSubmitAndQuery,
  launcherSubmitConfigJsonAndQuery,
} from './launcher'
import {
  request,
  requestEventSource,
  requestGet,
  requestPost,
  requestPostSuccess,
  requestUrlFileToLocal,
  sleep,
} from './request'

/** Packages rely on these names and their order. */
export const ServerApi = {
  // Filled with the first package that brings a module of its own: nobody else needs them.
  GradioClient: null as unknown as typeof Client,
  GradioHandleFile: null as unknown as typeof handle_file,
  event,
  file,
  app: shell,
  request,
  requestPost,
  requestGet,
  requestPostSuccess,
  requestUrlFileToLocal,
  requestEventSource,
  platformName: platformName(),
  platformArch: platformArch(),
  env,
  setExtraEnv,
  sleep,
  base64Encode: EncodeUtil.base64Encode,
  base64Decode: EncodeUtil.base64Decode,
  launcherCancel,
  launcherSubmitAndQuery,
  launcherPrepareConfigJson,
  launcherSubmitConfigJsonAndQuery,
  extractResultFromLogs,
  availablePort,
  getPathEnv,
}

export async function loadGradio() {
  const { Client, handle_file } = await import('@gradio/client')
  Object.assign(ServerApi, { GradioClient: Client, GradioHandleFile: handle_file })
}
