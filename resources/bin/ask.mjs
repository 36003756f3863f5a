/** Asks the running application, and makes sure that it is the application that hears it. */
import { createHmac, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { request } from 'node:http'
import { connect } from 'node:net'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { json, text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { Complaint, say } from './complaint.mjs'

/** How long the application may be away once it has been there, and how long it may take to prove itself. Milliseconds. */
const longestAbsence = 10_000
const proofTime = 3000

/** The connection has ended before the answer came: what was asked for may have been done. */
export class Interrupted extends Complaint {}

function userData() {
  const { VELMORA_DATA_ROOT: own, APPDATA, XDG_CONFIG_HOME = '' } = process.env
  if (own?.trim()) return resolve(own.trim().replace(/^~(?=$|[/\\])/, homedir()))
  if (process.platform === 'win32') return join(APPDATA || join(homedir(), 'AppData', 'Roaming'), 'velmora')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'velmora')
  return join(isAbsolute(XDG_CONFIG_HOME) ? XDG_CONFIG_HOME : join(homedir(), '.config'), 'velmora')
}

/** Sends on this connection and no other, and leaves it open. */
async function send(socket, { headers, ...option }, body) {
  if (socket.destroyed) throw new Error('The connection has ended') // which the request would not notice
  const createConnection = () => socket
  const sent = request({ ...option, createConnection, headers: { Connection: 'keep-alive', ...headers } })
  const [response] = await once(sent.end(body), 'response')
  return response
}

/**
 * Anybody may listen on the port while the application does not run. Until the other end has proven that it knows the
 * key in the user's private folder it is told nothing; the proof holds for this connection alone.
 */
async function checkProof(socket, key) {
  const challenge = randomUUID()
  const response = await send(socket, { path: `/proof?challenge=${challenge}` })
  const proven = `${challenge} ${socket.localAddress}:${socket.localPort}`
  if (response.headers['velmora-proof'] !== createHmac('sha256', key).update(proven).digest('hex'))
    throw new Error('This is not the application')
  await text(response)
}

const notRunning = () =>
  new Complaint(say('Velmora is not running. Start it, then try again.', 'Velmora 未运行，请先启动后重试。'))

const portTaken = port =>
  new Complaint(
    say(
      `Another program uses port ${port}, on which Velmora answers. Close that program, then try again.`,
      `Velmora 使用的端口 ${port} 被其他程序占用，请关闭该程序后重试。`,
    ),
  )

async function reachOnce() {
  let access, key
  try {
    const read = name => readFileSync(join(userData(), name), 'utf8')
    access = JSON.parse(read('cli-auth.json'))
    key = read('cli-key')
  } catch {
    throw notRunning()
  }
  const { port, token } = access
  const socket = connect(port, '127.0.0.1').on('error', () => {}) // whoever waits for it hears of it
  const timer = setTimeout(() => socket.destroy(new Error('No answer')), proofTime)
  try {
    await once(socket, 'connect')
    await checkProof(socket, key)
    return { socket, token }
  } catch (error) {
    socket.destroy()
    throw error.code === 'ECONNREFUSED' ? notRunning() : portTaken(port)
  } finally {
    clearTimeout(timer)
  }
}

let wasThere = false

/** Changed settings start the HTTP API anew: who was in the middle of something waits for that. */
async function reach() {
  for (const start = Date.now(); ; await pause(500)) {
    try {
      const reached = await reachOnce()
      wasThere = true
      return reached
    } catch (complaint) {
      if (!wasThere || Date.now() - start > longestAbsence) throw complaint
    }
  }
}

export async function ask(path, body = {}) {
  const { socket, token } = await reach()
  // A header takes bytes, and the user may have chosen a word in any script.
  const Authorization = `Bearer ${Buffer.from(token).toString('latin1')}`
  const headers = { Authorization, 'Content-Type': 'application/json' }
  const option = { method: 'POST', path: `/api/${path}`, headers }
  // As bytes: with a text, Node would write the header anew in the encoding of that.
  const { code, data, msg } = await send(socket, option, Buffer.from(JSON.stringify(body)))
    .then(json)
    .catch(() => {
      throw new Interrupted(say('Velmora has ended before it answered.', 'Velmora 在返回结果前已退出。'))
    })
    .finally(() => socket.destroy())
  if (code) throw new Complaint(msg)
  return data
}
