/** Who we are and where the maker's services stand. Without a site every request to them fails at once, offline. */
const site: string = ''

export const AppConfig = {
  name: 'Velmora',
  title: 'Velmora',
  slogan: '让声音，被看见',
  version: '2.5.0',
  website: site,
  apiBaseUrl: site && `${site}/api`,
  serverUrl: site && `${site}/velmora/`,
}
