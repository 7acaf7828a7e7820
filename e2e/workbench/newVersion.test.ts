import type { Page } from 'playwright'
import { test } from 'vitest'
import { openStudio, runFirstBacktest } from '#e2e/scripts/studioJourney.ts'
import { announceVersion, openWorkbench } from './openWorkbench.ts'

/** Work that comes to an end by itself may hold back a new version for a few. */
const COUNTDOWNS = 6

/** From now on, the seconds of the page pass at once. Notes each countdown that has begun. */
function hurrySeconds(): void {
  const wait = window.setTimeout
  let shownSec = 0
  let countdowns = 0
  const look = () => {
    const sec = Number(document.querySelector('.update-prompt b')?.textContent ?? 0)
    if (sec > shownSec) document.body.dataset['countdowns'] = String(++countdowns)
    shownSec = sec
  }
  const waitLess = (run: () => void, ms?: number) => wait(() => (look(), run()), ms === 1000 ? 10 : ms)
  Object.assign(window, { setTimeout: waitLess })
}

test.each([
  {
    name: 'a backtest’s report',
    open: async (page: Page) => {
      // The template stays as it is. A changed script would hold back the version by itself.
      await openStudio(page)
      await page.getByRole('button', { name: 'Start from a template' }).click()
      await page.locator('.gallery-row', { hasText: 'MACD' }).first().getByRole('button').last().click()
      await runFirstBacktest(page)
    },
  },
  {
    name: 'a replay',
    open: async (page: Page) => {
      await page.locator('[data-row="replay"]').click()
      await page.locator('.replay-bar').waitFor()
    },
  },
])('a new version waits for $name', async ({ open }) => {
  const page = await openWorkbench('/', { viewport: { width: 1600, height: 900 } })
  await open(page)
  await page.evaluate(hurrySeconds)
  await announceVersion(page, 'Your workspace is kept')
  await page.waitForFunction((count) => Number(document.body.dataset['countdowns']) >= count, COUNTDOWNS)
})
