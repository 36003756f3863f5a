/** Keeps a window on its own page, and lets pages of ours read from any web server. */
import type { Session } from './browser'

interface Guard {
  /** Whether the window may show this address. */
  allowed(address: string): boolean
  /** The user wants this address in a window of its own; what a page opens by itself does not count. */
  wanted(address: string): void
  /** Whether the page may read what other servers let nobody read. */
  readsAll: boolean
}

export function guardPage(page: Session, mainFrame: string, { allowed, wanted, readsAll }: Guard): [string, object?][] {
  page.on('Page.windowOpen', ({ url, userGesture }) => userGesture && wanted(url))
  page.on(
    'Fetch.requestPaused',
    ({ requestId, request, frameId, resourceType, responseStatusCode, responseHeaders }) => {
      // A request that is over by now needs no word any more.
      const decide = (method: string, params: object = {}) =>
        void page.send(`Fetch.${method}`, { requestId, ...params }).catch(() => {})
      if (resourceType === 'Document') {
        if (frameId === mainFrame && !allowed(request.url)) decide('failRequest', { errorReason: 'Aborted' })
        else decide('continueRequest')
      } else if (request.method === 'OPTIONS' && request.headers['Access-Control-Request-Method']) {
        decide('fulfillRequest', { responseCode: 204, responseHeaders: openHeaders(request.headers, []) })
      } else if (responseStatusCode) {
        decide('continueResponse', {
          responseCode: responseStatusCode,
          responseHeaders: openHeaders(request.headers, responseHeaders ?? []),
        })
      } else decide('continueRequest')
    },
  )
  return [
    [
      'Fetch.enable',
      {
        patterns: [
          { urlPattern: '*', resourceType: 'Document' },
          ...(readsAll ? [{ urlPattern: 'http*' }, { urlPattern: 'http*', requestStage: 'Response' }] : []),
        ],
      },
    ],
  ]
}

interface Header {
  name: string
  value: string
}

/** The server's headers, with leave for the page that asked to read everything. */
function openHeaders(asked: Record<string, string>, headers: Header[]): Header[] {
  const kept = headers.filter(({ name }) => !/^access-control-/i.test(name))
  const leave = {
    origin: asked.Origin ?? 'null',
    credentials: 'true',
    methods: asked['Access-Control-Request-Method'] ?? 'GET',
    headers: asked['Access-Control-Request-Headers'] ?? '',
  }
  return [
    ...kept,
    ...Object.entries(leave).map(([name, value]) => ({ name: `access-control-allow-${name}`, value })),
    { name: 'access-control-expose-headers', value: kept.map(({ name }) => name).join(', ') },
  ]
}
