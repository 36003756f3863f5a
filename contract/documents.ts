/** How the HTTP API and the command-line tool are used, in Markdown. Every request in them is run by a test. */
import commandLineEn from './documents/command-line.en.md?raw'
import commandLineZh from './documents/command-line.zh.md?raw'
import httpApiEn from './documents/http-api.en.md?raw'
import httpApiZh from './documents/http-api.zh.md?raw'

export const httpApiDocEn = httpApiEn.replace(/<!-- .*? -->\n*/g, '')
export const httpApiDocZh = httpApiZh
/** Without what only those look for who read it outside the application. In Chinese it is shown whole. */
export const apiDocEn = httpApiEn.replace(/<!-- full -->.*?<!-- \/full -->\n*/gs, '')
export const apiDocZh = httpApiZh
export const cliDocEn = commandLineEn
export const cliDocZh = commandLineZh
