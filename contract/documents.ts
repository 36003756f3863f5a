/** How the HTTP API and the command-line tool are used, in Markdown. Every request in them is run by a test. */
import commandLineEn from './documents/command-line.en.md?raw'
import commandLineZh from './documents/command-line.zh.md?raw'
import httpApiEn from './documents/http-api.en.md?raw'
import httpApiZh from './documents/http-api.zh.md?raw'

const whole = (document: string) => document.replace(/<!-- .*? -->\n*/g, '')

/** Without what only those look for who read it outside the application. */
const short = (document: string) => document.replace(/<!-- full -->.*?<!-- \/full -->\n*/gs, '')

export const httpApiDocEn = whole(httpApiEn)
export const httpApiDocZh = whole(httpApiZh)
export const apiDocEn = short(httpApiEn)
export const apiDocZh = httpApiDocZh
export const cliDocEn = commandLineEn
export const cliDocZh = commandLineZh
