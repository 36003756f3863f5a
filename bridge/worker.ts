/** The page's side of its own process, which starts with the first call that needs it. */
import { Fault } from '../contract/fault'
import type { HostLink } from '../contract/link'
import type { AppEnv } from '../contract/record'
import type { PathOption } from '../service/file'
import { absolutePath, ext, pathToName, textToName } from '../service/file/name'
import type { Services } from './process/services'
import { createPeer, type Peer } from './wire'

/** What has functions becomes a handle: each of them answers later. */
type Distant<T> = 0 extends 1 & T
  ? T
  : T extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Promise<Distant<Awaited<Answer>>>
    : T extends Uint8Array
      ? Uint8Array<ArrayBuffer>
      : T extends object
        ? { [Member in keyof T]: Distant<T[Member]> }
        : T

/**
 * Follows from what `createWorker` returns, so an operation added there is typed here by itself.
 */
export type Worker = ReturnType<typeof createWorker>

/** `env` resolves with the page's own record, which may change later on. */
export function createWorker(link: HostLink, env: () => Promise<AppEnv>) {
  // Holds the promise and not the peer, so that calls made while the process starts share one
  // start. Null means that the next call starts a process.
  let connection: Promise<Peer> | null = null
  let paths: AppEnv | null = null
  // The record last sent over the present connection, as JSON text.
  let told = ''

  async function connect() {
    const socket = new WebSocket(await link.request('page:process', []))
    // By default a browser delivers bytes as a Blob, which could only be read asynchronously.
    socket.binaryType = 'arraybuffer'
    const peer = createPeer(frame => socket.send(frame as Uint8Array<ArrayBuffer>))
    socket.onmessage = ({ data }) => peer.receive(typeof data === 'string' ? data : new Uint8Array(data))
    await new Promise<void>((resolve, reject) => {
      socket.onopen = () => resolve()
      // Serves a socket that never opens as well as one that closes later. In the second case the
      // promise is long settled and `reject` does nothing, but the peer still fails the calls that
      // wait.
      socket.onclose = () => {
        connection = null
        peer.close()
        reject(new Fault('The page process has ended'))
      }
    })
    // A new process knows no record, so it must be told even one that has not changed.
    told = ''
    // Not awaited: operations that need no record can go ahead, and those that do wait for it in
    // the process.
    void env().then(record => {
      paths = record
      tellPaths(peer)
    })
    return peer
  }

  function tellPaths(peer: Peer) {
    // Compared as text, since the page may change the record in place, where comparing the objects
    // would show nothing.
    const text = JSON.stringify(paths)
    if (!paths || text === told) return
    told = text
    peer.call('env', [paths]).catch(() => {})
  }

  async function call(name: string, args: unknown[]) {
    connection ??= connect().catch(error => {
      connection = null // the next call tries again
      throw error
    })
    const peer = await connection
    // Sent before the call, and frames keep their order, so the process works with the newest
    // record.
    tellPaths(peer)
    return peer.call(name, args)
  }

  function operations<Group extends keyof Services, Name extends keyof Services[Group] & string>(
    group: Group,
    names: Name[],
  ) {
    // `file` and `exists` become the name `file.exists`, which the process splits at the dot to
    // find the operation.
    const all = names.map(name => [name, (...args: unknown[]) => call(`${group}.${name}`, args)])
    return Object.fromEntries(all) as Distant<Pick<Services[Group], Name>>
  }

  // Only the types of the services are known here, so an operation reaches the page only if it is
  // named in such a list.
  const file = operations('file', [
    'fullPath',
    'exists',
    'isDirectory',
    'mkdir',
    'list',
    'listAll',
    'write',
    'writeBuffer',
    'read',
    'readBuffer',
    'readLine',
    'clean',
    'deletes',
    'rename',
    'copy',
    'tempRoot',
    'tempName',
    'temp',
    'tempDir',
    'watchText',
    'appendText',
    'download',
    'stat',
    'dataRoot',
    'dataRootDefault',
    'isDataRootCustom',
    'hubRootDefault',
    'hubRoot',
    'hubSave',
    'hubSaveContent',
    'hubDelete',
    'hubFile',
    'hubFullPath',
    'isHubFile',
    'cacheForget',
    'cacheSet',
    'cacheGetPath',
    'cacheGet',
    'autoCleanTemp',
  ])

  return {
    file: {
      ...file,
      absolutePath,
      ext,
      textToName,
      pathToName,
      /** The page reads the file itself, which is faster than any way through another process. */
      async readStream(path: string, option: PathOption = {}): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
        const fullPath = option.isDataPath ? await file.fullPath(path) : path
        // Checked first, so that a missing file fails with its path rather than with the general
        // error of `fetch`.
        if (!(await file.exists(fullPath))) throw new Fault(`FileNotFound: ${fullPath}`)
        const { body } = await fetch(fileAddress(fullPath, link.facts.platformName === 'win'))
        return body ?? new Blob([]).stream()
      },
      // The reader of the stream stays in the page, and the process asks it for chunks, up to
      // eight ahead.
      writeStream: (path: string, stream: ReadableStream, option?: PathOption): Promise<void> =>
        call('file.writeStream', [path, stream, option]),
    },
    misc: operations('misc', ['getZipFileContent', 'unzip', 'zip', 'request', 'openToolServer', 'bufferToUtf8']),
    shell: operations('shell', [
      'shell',
      'spawnShell',
      'spawnBinary',
      'availablePort',
      'fixExecutable',
      'platformMemory',
      'resourcePathResolve',
      'extraPathResolve',
    ]),
    commandLineTool: operations('commandLineTool', ['state', 'install']),
    maker: operations('maker', ['checkForUpdate', 'tick']),
    log: operations('log', ['collect']),
  }
}

function fileAddress(path: string, windows: boolean) {
  const parts = (windows ? `/${path.replaceAll('\\', '/')}` : path).split('/')
  return `file://${parts.map(part => encodeURIComponent(part).replaceAll('%3A', ':')).join('/')}`
}
