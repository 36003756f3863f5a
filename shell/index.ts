export { startDesktop } from './desktop'
export { claimInstance } from './instance'
