/**
 * How the command-line tool makes sure that it speaks with the application, and not with whoever has taken the port
 * since: only the user's own programs can read the key, and no answer holds for another connection.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Request, Response } from 'express'
import { writePrivateFile } from '../document'
import { appEnv } from '../env'

const keyFile = () => join(appEnv.userData, 'cli-key')

export function ensureKey() {
  if (!existsSync(keyFile())) writePrivateFile(keyFile(), randomBytes(32).toString('hex'))
}

export function prove({ query, socket }: Request, response: Response) {
  const { remoteAddress, remotePort } = socket
  const proven = `${query.challenge} ${remoteAddress}:${remotePort}`
  const proof = createHmac('sha256', readFileSync(keyFile())).update(proven).digest('hex')
  response.set('Velmora-Proof', proof).end()
}
