/*
 * Runs two scripts in the showcase page and reads both outcomes from its status element.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'

const run = (page: Page) => page.getByRole('button', { name: 'Run' }).click()
const shown = (page: Page) => expect.poll(() => page.getByRole('status').innerText(), { timeout: 30_000 })

test('a strategy runs in a worker on the service’s bars, and a syntax error names its place', async () => {
  const page = await openShowcase('scripts', { language: 'en' })
  await run(page)
  await shown(page).toMatch(/Plots\n {2}Fast: \d[^]*Fills[^]*stop_loss[^]*Trades/)
  await photograph(page, 'scripts/backtest', { fullPage: true })

  // The second line has six characters, so the missing parenthesis is reported just past them, at
  // column 7.
  await page.getByLabel('Script').fill('x = 1\nplot(x')
  await run(page)
  await shown(page).toContain('Expected RParen at line 2, column 7')
})
