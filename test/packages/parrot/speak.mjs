// Clones a voice by saying its recording again; otherwise fails with what it was asked for.
import { readFileSync } from 'node:fs'

const { id, modelConfig } = JSON.parse(readFileSync(process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG, 'utf8'))
const { promptAudio, param } = modelConfig
const answer = promptAudio ? { url: promptAudio } : { error: JSON.stringify(param) }
console.log(`VelmoraRunResult[${id}][${Buffer.from(JSON.stringify(answer)).toString('base64')}]`)
