import { prepare } from '../scripts/prepare.mjs'

export const setup = () => prepare({ build: true, tests: true })
