/*
 * Sends HTML through `safeHtml` in a browser page that all tests share, and compares the text that
 * comes back. The first test holds what has to pass unchanged, the table what has to be taken out.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openModule } from '../../test/browser'

let page: Page
beforeAll(async () => void (page = await openModule(join(import.meta.dirname, 'html.ts'))))
afterAll(() => page?.context().browser()?.close())

const filter = (html: string): Promise<string> =>
  page.evaluate(html => (globalThis as any).subject.safeHtml(html), html)

test('a description keeps its words, tables, pictures and links', async () => {
  const html =
    '<h2>Speaks</h2><p>See <a href="https://example.org/a?b=1#c">the <b>page</b></a> or ' +
    '<a href="mailto:a@example.org">write</a></p><table><tbody><tr><td colspan="2"><code>x</code></td></tr></tbody>' +
    '</table><img src="https://example.org/a.png" alt="a" width="40">'
  // The comparison is exact, so the input is written as a browser serialises it, with quoted
  // attributes and its own `tbody`.
  expect(await filter(html)).toBe(html)
})

// What is refused goes in different ways. `script`, `style` and `svg` vanish with their content,
// while `form` and `button` lose their tags and leave the word "Pay". A refused address costs the
// element its attribute alone. The row with a tab is there because browsers ignore tabs and
// leading spaces in an address, so it would still count as `javascript:`.
test.each([
  ['<script>alert(1)</script>a', 'a'],
  ['<img src="https://example.org/a.png" onerror="alert(1)">', '<img src="https://example.org/a.png">'],
  ['<a href="javascript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href=" java\tscript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href="file:///etc/passwd">a</a>', '<a>a</a>'],
  ['<a href="data:text/html,<script>alert(1)</script>">a</a>', '<a>a</a>'],
  ['<img src="//elsewhere/share/a.png">', '<img>'],
  ['<img src="..\\a.png">', '<img>'],
  ['<iframe src="https://example.org"></iframe>a', 'a'],
  ['<form action="https://example.org"><input name="a"><button>Pay</button></form>', 'Pay'],
  ['<svg><a href="javascript:alert(1)"><text>a</text></a></svg>b', 'b'],
  ['<math><mtext><table><mglyph><style><img src=x onerror=alert(1)></style>', ''],
  ['<p style="position:fixed;inset:0" id="app" class="page" data-x="1">a</p>', '<p>a</p>'],
  ['<style>*{display:none}</style><link rel="stylesheet" href="https://example.org/a.css"><base href="//a">a', 'a'],
  ['<b>a', '<b>a</b>'],
])('lets no power through: %s', async (html, safe) => {
  expect(await filter(html)).toBe(safe)
})
