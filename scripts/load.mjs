/** Loads page code into Node.js, where nothing is drawn. */
import { resolve } from 'node:path'
import { runnerImport } from 'vite'
import { root } from './prepare.mjs'

const withoutComponents = {
  name: 'without-components',
  enforce: 'pre',
  load: id => (id.endsWith('.vue') ? 'export default {}' : undefined),
}

export async function load(path) {
  const option = { configFile: false, logLevel: 'error', plugins: [withoutComponents] }
  return (await runnerImport(resolve(root, path), option)).module
}
