import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, type Page } from '@playwright/test'

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Fails with every part of the page that a keyboard or a screen reader could not use. */
export async function expectAccessible(page: Page, within = 'body'): Promise<void> {
  await page.evaluate(axe)
  const violations = await page.evaluate(async (within) => {
    // What is on its way from one colour to another, or fades in, has no contrast to measure.
    const still = new CSSStyleSheet()
    still.replaceSync('*, ::before, ::after { transition: none !important; animation: none !important }')
    document.adoptedStyleSheets.push(still)
    // biome-ignore lint/suspicious/noExplicitAny: the checker brings its own global
    const { violations } = await (window as any).axe.run(within, {
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'],
      // Listeners find their way by headings.
      rules: { 'heading-order': { enabled: true } },
    })
    document.adoptedStyleSheets.pop()
    return violations.map(
      (one: { id: string; help: string; nodes: { html: string; failureSummary: string }[] }) => ({
        rule: `${one.id}: ${one.help}`,
        places: one.nodes.slice(0, 3).map((node) => `${node.html.slice(0, 200)} ${node.failureSummary}`),
      }),
    )
  }, within)
  expect(violations).toEqual([])
}
