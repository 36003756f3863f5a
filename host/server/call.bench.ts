/** What a call of a model costs beside the start of its program: at most 50 ms. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { bench, describe, vi } from 'vitest'
import { packageOf } from './fixture'
import { callFunction } from './registry'

vi.spyOn(console, 'log').mockImplementation(() => {})
const server = packageOf('nothing', '', { ziruVizuva: { entry: 'true' } })
const data = { id: 'SoundTts_1', text: '', param: {} }

describe('a program that does nothing', () => {
  bench('started by hand', () => once(spawn('true', { shell: true }), 'close').then(() => {}))
  bench('as a model package', () =>
    callFunction(server, 'soundTts', data).then(
      () => {},
      () => {},
    ),
  )
})
