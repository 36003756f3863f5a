/** The page `/doc`, which tells outside programs and their authors how to use the HTTP API. */
import type { Request } from 'express'
import { marked } from 'marked'
import { httpApiDocEn, httpApiDocZh } from '../../contract/documents'
import { chooseLanAddress, loopback } from './address'
import httpApiDocPage from './documentation.html?raw'

const escape = (text: string) => text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)

function isEnglish({ query, headers }: Request) {
  const { lang } = query
  if (typeof lang === 'string' && lang) return lang === 'en'
  return !!headers['accept-language']?.startsWith('en')
}

/** The address is the one under which the reader has found the page. */
export function documentationPage(request: Request, port: number, lanEnabled: boolean) {
  const [host, hostPort] = (request.headers.host ?? '').split(':')
  const english = isEnglish(request)
  const parts: Record<string, string> = {
    TITLE: english ? 'Velmora API Documentation' : 'Velmora HTTP 接口文档',
    PORT: escape(hostPort || String(port)),
    BIND_ADDR: escape(host || (lanEnabled ? chooseLanAddress() : loopback)),
    CONTENT: marked.parse(english ? httpApiDocEn : httpApiDocZh, { async: false, gfm: true, breaks: true }),
  }
  return httpApiDocPage.replace(/{{(\w+)}}/g, (_, name) => parts[name])
}
