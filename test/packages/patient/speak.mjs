// Works for a task until the file "go" stands beside it, or the folder is gone. The result is this file itself.
import { existsSync, readFileSync } from 'node:fs'

const { id } = JSON.parse(readFileSync(process.env.VELMORA_SERVER_PLACEHOLDER_CONFIG, 'utf8'))
while (existsSync('config.json') && !existsSync('go')) await new Promise(resolve => setTimeout(resolve, 20))
console.log(`VelmoraRunResult[${id}][${btoa(JSON.stringify({ url: import.meta.filename }))}]`)
