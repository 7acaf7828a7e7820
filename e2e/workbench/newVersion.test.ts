/*
 * Checks that an announced version does not reload the page while a backtest's report or a replay
 * is open, and that the countdown to the reload starts once it is closed. Each case brings its own
 * `open` and `close`, and the shared body announces the version between them.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { openStudio, runFirstBacktest } from '#e2e/scripts/studioJourney.ts'
import { announceVersion, openWorkbench } from './openWorkbench.ts'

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
    close: (page: Page) => page.keyboard.press('Alt+P'),
  },
  {
    name: 'a replay',
    open: async (page: Page) => {
      await page.locator('[data-row="replay"]').click()
      await page.locator('.replay-bar').waitFor()
    },
    // The same row opens and closes the replay, so this click must come only after `open` has seen
    // the bar.
    close: (page: Page) => page.locator('[data-row="replay"]').click(),
  },
])('a new version waits for $name', async ({ open, close }) => {
  const page = await openWorkbench('/', { viewport: { width: 1600, height: 900 } })
  await open(page)
  await announceVersion(page, 'waits until this is finished or closed')
  await close(page)
  await page.locator('.update-prompt').getByText('The page reloads in').waitFor()
})
