export { launchBrowser, openDesktop, type Launch } from './desktop'
export { claimInstance } from './instance'
