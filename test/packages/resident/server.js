// A module of the package's own. Its program runs from start to stop; when it ends by itself, the server has failed.
let program = null

export default {
  start() {
    this.send('starting', this.ServerInfo)
    program = this.ServerApi.app.spawnShell('node program.mjs', {
      cwd: this.ServerInfo.localPath,
      stdout: text => this.sendLog(text),
      success: () => this.end('success'),
      error: () => this.end('error'),
    })
  },
  end(type) {
    program = null
    this.send(type, this.ServerInfo)
  },
  ping: () => program !== null,
  stop() {
    program?.stop()
  },
  config: () => ({ code: 0, msg: 'ok', data: { httpUrl: null, content: '', functions: { soundTts: {} } } }),
  /** The text "crash" ends the program badly. */
  async soundTts({ text }) {
    if (!program) throw 'ServerNotRunning'
    program.send(`${text}\n`)
    const now = Date.now()
    return { code: 0, msg: 'ok', data: { type: 'success', start: now, end: now, data: { url: text } } }
  },
}
