/**
 * `npm start`: installs what is missing, builds what has changed, starts the application. Plain JavaScript on Node's
 * own modules, since nothing is installed yet.
 */
import { start } from './run.mjs'
import { prepare } from './prepare.mjs'

await prepare({ build: true })
await start(process.argv.slice(2))
