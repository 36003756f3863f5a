// Answers every function with what the server's setting holds under the function's name, such as { "url": "/a.wav" }.
import { readFileSync } from 'node:fs'

const { id, modelConfig, setting } = JSON.parse(readFileSync(process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG, 'utf8'))
const answer = setting[modelConfig.type] ?? { error: `No answer is set for ${modelConfig.type}` }
console.log(`VelmoraRunResult[${id}][${Buffer.from(JSON.stringify(answer)).toString('base64')}]`)
