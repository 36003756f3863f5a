/** The bridge API `$mapi`: everything that page code may ask of the host and of its own page process. */
import { faultText } from '../contract/fault'
import type { HostLink } from '../contract/link'
import type { CallPageOption, MessageType } from '../contract/message'
import type { AppEnv, PlatformName, ServerFunctionData, ServerInfo, ServerRecord } from '../contract/record'
import type { DialogOption, Requests, SqlValue, ToastOption, ViewHole, ViewOption } from '../contract/request'
import type { Settings } from '../contract/setting'
import type { ApiVoiceConfig } from '../contract/speech-vendor'
import type { OpenOption, WindowData } from '../contract/window'
import type { PageEnv } from './env'
import type { Worker } from './worker'

export type { PageApi } from './page'

type Answer<Name extends keyof Requests> = Promise<Awaited<ReturnType<Requests[Name]>>>
export type Ask = <Name extends keyof Requests>(name: Name, ...args: Parameters<Requests[Name]>) => Answer<Name>

/** Only what JSON can hold reaches a stored document: no functions, no proxies of page state. */
const plain = <T>(value: T): T => JSON.parse(JSON.stringify(value))

export function createBridge(link: HostLink, env: PageEnv, worker: Worker) {
  const ask: Ask = (name, ...args) => link.request(name, args)
  const { facts } = link

  return {
    app: {
      isDarkMode: () => ask('app:isDarkMode'),
      resourcePathResolve: worker.shell.resourcePathResolve,
      extraPathResolve: worker.shell.extraPathResolve,
      platformName: () => facts.platformName,
      platformArch: () => facts.platformArch,
      isPlatform: (name: PlatformName) => facts.platformName === name,
      quit: () => ask('app:quit'),
      restart: () => ask('app:restart'),
      /** The last crash of this page does not count among those after which the application gives up. */
      forgiveCrash: () => link.request('desktop:forgiveCrash', []),
      windowMin: (name: string) => ask('window:min', name),
      windowMax: (name: string) => ask('window:max', name),
      windowSetSize: (
        name: string,
        width: number,
        height: number,
        option?: Parameters<Requests['window:setSize']>[3],
      ) => ask('window:setSize', name, width, height, option),
      windowOpen: <Name extends keyof WindowData>(name: Name, option: WindowData[Name] & OpenOption) =>
        ask('window:open', name, option),
      windowHide: (name: string) => ask('window:hide', name),
      windowClose: (name: string) => ask('window:close', name),
      windowMove: (name: string, grip: Parameters<Requests['window:move']>[1]) => ask('window:move', name, grip),
      openExternal: (address: string) => ask('app:openExternal', address),
      openPath: (path: string) => ask('app:openPath', path),
      showItemInFolder: (path: string) => ask('app:showItemInFolder', path),
      getPreload: () => ask('app:getPreload'),
      appEnv: () => env.known,
      setRenderAppEnv: (paths: AppEnv) => env.adopt(paths),
      getClipboardText: () => ask('app:getClipboardText'),
      setClipboardText: (text: string) => ask('app:setClipboardText', text),
      getClipboardImage: () => ask('app:getClipboardImage'),
      setClipboardImage: (image: string) => ask('app:setClipboardImage', image),
      toast: (message: string, option?: ToastOption) => ask('app:toast', message, option),
      setupList: () => ask('app:setupList'),
      setupOpen: (name: string) => ask('app:setupOpen', name),
      setupIsOk: () => ask('app:setupIsOk'),
      getBuildInfo: () => ask('app:getBuildInfo'),
      collect: (option?: unknown) => ask('app:collect', option),
      setAutoLaunch: (enable: boolean, option?: unknown) => ask('app:setAutoLaunch', enable, option),
      getAutoLaunch: (option?: unknown) => ask('app:getAutoLaunch', option),
      shell: worker.shell.shell,
      spawnShell: worker.shell.spawnShell,
      spawnBinary: worker.shell.spawnBinary,
      availablePort: worker.shell.availablePort,
      fixExecutable: worker.shell.fixExecutable,
      getUserAgent: () => facts.userAgent,
      commandLineTool: worker.commandLineTool,
    },

    log: {
      /** Fails before the folders are known. */
      root: () => {
        if (!env.record.isInit) throw new Error('AppEnv is not known yet')
        return `${env.record.dataRoot}/logs`
      },
      info: (label: string, data: unknown = null) => {
        console.log('Log.info', label, data)
        return ask('log:info', label, data)
      },
      error: (label: string, data: unknown = null) => {
        console.error('Log.error', label, data)
        return ask('log:error', label, data)
      },
      appInfo: (name: string, label: string, data: unknown = null) => {
        console.log('Log.appInfo', name, label, data)
        return ask('log:appInfo', name, label, data)
      },
      appError: (name: string, label: string, data: unknown = null) => {
        console.error('Log.appError', name, label, data)
        return ask('log:appError', name, label, data)
      },
      collect: worker.log.collect,
    },

    config: {
      all: () => ask('config:all'),
      get: <Name extends keyof Settings>(key: Name, fallback: Settings[Name] | null = null): Promise<Settings[Name]> =>
        ask('config:get', key, fallback),
      set: <Name extends keyof Settings>(key: Name, value: Settings[Name]) => ask('config:set', key, value),
      allEnv: () => ask('config:allEnv'),
      getEnv: <T = any>(key: string, fallback: T | null = null): Promise<T> => ask('config:getEnv', key, fallback),
      setEnv: (key: string, value: unknown) => ask('config:setEnv', key, value),
    },

    storage: {
      all: (name: string) => ask('storage:all', name),
      get: async <T = any>(name: string, key: string, fallback: T): Promise<T> =>
        ask('storage:get', name, key, plain(fallback)),
      set: async (name: string, key: string, value: unknown) => ask('storage:set', name, key, plain(value)),
      read: async <T = any>(name: string, fallback: T | null = null): Promise<T> =>
        ask('storage:read', name, plain(fallback)),
      write: async (name: string, value: unknown) => ask('storage:write', name, plain(value)),
    },

    secret: {
      all: (kind: string) => ask('secret:all', kind),
      set: (kind: string, name: string, value: string) => ask('secret:set', kind, name, value),
    },

    db: {
      init: () => {},
      execute: (sql: string, params: SqlValue[] = []) => ask('db:execute', sql, params),
      insert: (sql: string, params: SqlValue[] = []) => ask('db:insert', sql, params),
      first: <Row = Record<string, any>>(sql: string, params: SqlValue[] = []) =>
        ask('db:first', sql, params) as Promise<Row | undefined>,
      select: <Row = Record<string, any>>(sql: string, params: SqlValue[] = []) =>
        ask('db:select', sql, params) as Promise<Row[]>,
      update: (sql: string, params: SqlValue[] = []) => ask('db:update', sql, params),
      delete: (sql: string, params: SqlValue[] = []) => ask('db:delete', sql, params),
      isFileReferenced: (path: string, exceptTable: string, exceptId: number) =>
        ask('db:isFileReferenced', path, exceptTable, exceptId),
      removeUnnamedFiles: (paths: string[]) => ask('db:removeUnnamedFiles', paths),
    },

    file: {
      ...worker.file,
      openFile: (option: DialogOption = {}) => ask('file:openFile', option),
      openDirectory: (option: DialogOption = {}) => ask('file:openDirectory', option),
      openSave: (option: DialogOption = {}) => ask('file:openSave', option),
    },

    event: {
      init: () => {},
      send: (target: string, type: MessageType, data: any = {}) => ask('event:send', target, type, data),
      callPage: (target: string, type: string, data?: unknown, option?: CallPageOption) =>
        ask('event:callPage', target, type, data, option),
      channelSend: (channel: string, data: unknown) => ask('event:channelSend', channel, data),
    },

    /** Pages of others call it first. */
    ui: { init: () => {} },

    updater: {
      checkForUpdate: worker.maker.checkForUpdate,
      getCheckAtLaunch: () => ask('updater:getCheckAtLaunch'),
      setCheckAtLaunch: (value: 'yes' | 'no') => ask('updater:setCheckAtLaunch', value),
    },

    statistics: {
      tick: (name: string, data: unknown) => void worker.maker.tick(name, data),
    },

    /** Pages of the web within this window. */
    view: {
      open: (option: ViewOption) => ask('view:open', option),
      load: (id: number, address?: string) => ask('view:load', id, address),
      run: (id: number, script: string) => ask('view:run', id, script),
      cover: (id: number, covered: boolean, holes: ViewHole[] = []) => ask('view:cover', id, covered, holes),
      inspect: (id: number) => ask('view:inspect', id),
      close: (id: number) => ask('view:close', id),
    },

    user: {
      open: (option?: { readyParam?: Record<string, unknown> }) => ask('user:open', option),
      get: () => ask('user:get'),
      refresh: () => ask('user:refresh'),
      save: (data: unknown) => ask('user:save', data),
      getApiToken: () => ask('user:getApiToken'),
      pay: (order: string) => ask('user:pay', order),
      getWebEnterUrl: (address: string) => ask('user:getWebEnterUrl', address),
      openWebUrl: (address: string) => ask('user:openWebUrl', address),
      apiPost: (api: string, data: unknown, option?: { throwException?: boolean }) =>
        ask('user:apiPost', api, data, option),
    },

    misc: {
      ...worker.misc,
      getNetworkInterfaces: () => facts.networkInterfaces,
    },

    server: {
      listGpus: () => ask('server:listGpus'),
      runningServerCount: (count: number | null) => ask('server:runningServerCount', count),
      isSupport: (server: ServerInfo) => ask('server:isSupport', server),
      start: (server: ServerInfo) => ask('server:start', server),
      ping: (server: ServerInfo) => ask('server:ping', server),
      stop: (server: ServerInfo) => ask('server:stop', server),
      listStarted: () => ask('server:listStarted'),
      cancel: (server: ServerInfo) => ask('server:cancel', server),
      deletes: (server: ServerInfo) => ask('server:deletes', server),
      config: (server: ServerInfo) => ask('server:config', server),
      apiVoiceTest: (config: ApiVoiceConfig, text?: string) => ask('server:apiVoiceTest', config, text),
      callFunction: (server: ServerInfo, method: string, data: ServerFunctionData, option?: { timeout?: number }) =>
        ask('server:callFunction', server, method, data, option),
      /** A failure of the host comes back as an answer too. */
      callFunctionWithException: (
        server: ServerInfo,
        method: string,
        data: ServerFunctionData,
        option?: { timeout?: number },
      ) =>
        ask('server:callFunction', server, method, data, option).catch(error => ({
          code: -1,
          msg: faultText(error),
        })) as Answer<'server:callFunction'>,
      saveRecord: (record: ServerRecord) => ask('server:saveRecord', plain(record)),
      changeRecord: (key: string, change: Partial<ServerRecord>) => ask('server:changeRecord', key, plain(change)),
      removeRecord: (key: string) => ask('server:removeRecord', key),
    },

    httpserver: {
      status: () => ask('httpserver:status'),
      start: () => ask('httpserver:start'),
      stop: () => ask('httpserver:stop'),
      restart: () => ask('httpserver:restart'),
      getConfig: () => ask('httpserver:getConfig'),
      setConfig: (config: { lanEnabled?: boolean; token?: string }) => ask('httpserver:setConfig', config),
    },

    workflow: {
      dispatch: (workflowLogId: string, params: unknown) => ask('workflow:dispatch', workflowLogId, params),
      cancel: (workflowLogId: string) => ask('workflow:cancel', workflowLogId),
    },
  }
}

export type Mapi = ReturnType<typeof createBridge>
