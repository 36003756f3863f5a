/** Draws in the workflow editor of a running application, as the user does. */
import type { Locator, Page } from 'playwright-core'

export function openEditor(page: Page) {
  const button = (name: string | RegExp, within: Page | Locator = page) => within.getByRole('button', { name })
  const node = (title: string) => page.locator('[data-node]', { has: page.locator('header', { hasText: title }) })

  /** Takes hold of it once it lies still: a new node finds its height first. */
  async function drag(from: Locator, x: number, y: number) {
    await from.hover()
    await page.mouse.down()
    await page.mouse.move(x, y, { steps: 5 })
    await page.mouse.up()
  }

  return {
    button,
    node,

    /** Answers the new node's title. */
    async add(entry: string | RegExp, x: number, y: number) {
      await button('Add Node').click()
      await button(typeof entry === 'string' ? new RegExp(`^${entry}`) : entry, page.getByRole('dialog')).click()
      await page.getByRole('dialog').waitFor({ state: 'hidden' })
      const title = page.locator('[data-node].selected header b')
      await drag(title, x, y)
      return (await title.textContent())!
    },

    async lead(from: string, to: string) {
      const { x, y } = (await node(to).boundingBox())!
      await drag(node(from).locator('[data-port=output_default]'), x + 20, y + 20)
    },
  }
}
