/** What runs in the cloud's own account page. The functions go there as text, so they use nothing from outside. */

/** Where the account's own pages stand. Links to any other open in the system's browser. */
const homePath = '/app_manager/user'
const ownPaths = [homePath, '/login', '/register', '/logout']
/** The home page of the view is made for it; elsewhere the account has another. */
const replacements = { [homePath]: '/member' }

export const isHome = (address: string) => new URL(address).pathname === homePath

function leadLinks(ownPaths: string[], replacements: Record<string, string>) {
  addEventListener('click', event => {
    const link = (event.target as Element).closest?.('a')
    if (!link || !/^https?:$/.test(link.protocol)) return
    const url = new URL(link.href)
    url.pathname = replacements[url.pathname] ?? url.pathname
    if (url.origin === location.origin && ownPaths.includes(url.pathname)) return
    event.preventDefault()
    ;(window as any).$mapi.user.openWebUrl(url.href)
  })
}

function handOver(param: object) {
  const page = window as any
  const look = setInterval(() => {
    if (!page.__appManagerUserReady) return
    clearInterval(look)
    page.__appManagerUserReady(param)
  }, 10)
}

const call = (work: (...args: any[]) => void, ...args: unknown[]) =>
  `(${work})(${args.map(one => JSON.stringify(one))})`

export const linkScript = call(leadLinks, ownPaths, replacements)
/** Tells the page what is wanted, as soon as it can hear it. */
export const readyScript = (param: object) => call(handOver, param)
