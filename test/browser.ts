/** Runs a module of the pages in a real browser, for what Node lacks: documents and sound. */
import { chromium, type Page } from 'playwright-core'
import { build, type Rollup } from 'vite'
import { browserProgram } from '../shell/browser'

/** An empty page where `subject` holds what the module exports. Close its browser at the end. */
export async function openModule(file: string): Promise<Page> {
  const built = (await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: file, formats: ['iife'], name: 'subject' } },
  })) as Rollup.RollupOutput[]
  const browser = await chromium.launch({ executablePath: browserProgram(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  await page.addScriptTag({ content: built[0].output[0].code })
  return page
}
