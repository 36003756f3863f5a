/** `/api/live`: speaks with the voices that the user has saved for the live. The live server asks for it. */
import { Router } from 'express'
import { recordOf, textOf } from '../../contract/data'
import { Fault, faultText } from '../../contract/fault'
import { safeFileName } from '../../contract/file-name'
import { namedServerKey, type ServerInfo } from '../../contract/record'
import { TimeUtil } from '../../service/text'
import { db } from '../db'
import { log } from '../log'
import { callFunction } from '../server/registry'
import { file } from '../services'
import { dataRoute, pollUntilDone, Refusal, required, type Fields } from './reply'
import { parseColumn } from './row'
import { findServer, serverInfoOf } from './servers'

/** How long a busy server is waited for, and the pause between two tries, in milliseconds. */
const busyTime = 60_000
const busyPause = 1000

async function voiceServer({ serverName, serverVersion }: Fields): Promise<ServerInfo> {
  if (!serverName || !serverVersion) throw new Fault('VoiceModelMissing')
  const record = findServer(namedServerKey({ serverName, serverVersion }))
  if (!record) throw new Fault('VoiceServerNotFound')
  const logFile = `logs/live_voice_${safeFileName(record.name)}_${TimeUtil.dateString()}.log`
  return { ...(await serverInfoOf(record)), logFile }
}

/** Answers a new file of the temp folder: a live speaks for days, and nobody else would remove what it has said. */
async function speak(voice: Fields, text: string): Promise<string> {
  const server = await voiceServer(voice)
  const { promptUrl: promptAudio = '', promptText = '' } = voice
  const [method, prompt] = voice.type === 'clone' ? ['soundClone', { promptAudio, promptText }] : ['soundTts', {}]
  const id = `live_voice_${Date.now()}_${Math.floor(Math.random() * 100_000)}`
  const call = { id, result: {}, param: recordOf(voice.param), text, ...prompt }
  const attempt = async () => {
    const answer = await callFunction(server, method, call)
    return answer?.data?.type === 'retry' ? null : answer
  }
  const { finished, result } = await pollUntilDone(attempt, busyTime, busyPause)
  if (!finished) throw new Fault('SynthesizeBusy')
  if (!result || result.code) throw new Fault(result?.msg || 'SynthesizeFailed')
  const url = textOf(result.data?.data?.url)
  if (!url) throw new Fault('SynthesizeEmptyResult')
  const spoken = await file.temp(file.ext(url), 'live_voice')
  await file.copy(url, spoken)
  return spoken
}

export const liveRoutes = Router()

liveRoutes.post(
  '/tts',
  dataRoute(async fields => {
    const id = Number(required(fields, 'voiceId'))
    const text = required(fields, 'text')
    const row = db.first(`SELECT content FROM data_storage WHERE biz = 'LiveVoice' AND id = ?`, [id])
    if (!row) throw new Refusal('VoiceNotFound', 404)
    const url = await speak(parseColumn(row.content), text).catch(thrown => {
      const reason = faultText(thrown)
      log.error('httpserver.liveTts.error', reason)
      throw new Refusal(reason, 500)
    })
    return { url }
  }),
)
