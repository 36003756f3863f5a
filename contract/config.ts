/**
 * Who we are and where the maker's services stand. Without a site every request to them fails at once, offline. The
 * environment names it; pages, which have none, hear it from the host.
 */
const site: string = (globalThis.process?.env?.VELMORA_SITE ?? globalThis.velmoraLink?.facts.site ?? '').replace(
  /\/+$/,
  '',
)

const onSite = (path: string) => site && site + path

export const AppConfig = {
  name: 'Velmora',
  title: 'Velmora',
  slogan: '让声音，被看见',
  version: '2.5.0',
  website: site,
  /** The source code, on two hosts. */
  websiteGithub: '',
  websiteGitee: '',
  apiBaseUrl: onSite('/api'),
  updaterUrl: onSite('/app_manager/updater'),
  downloadUrl: onSite('/app_manager/download'),
  feedbackUrl: onSite('/feedback_ticket'),
  statisticsUrl: onSite('/app_manager/collect'),
  guideUrl: onSite('/app_manager/guide'),
  helpUrl: onSite('/app_manager/help'),
  serverUrl: onSite('/velmora/'),
}
