/*
 * Opens a showcase page, watches another player's chart and leaves it again. The output element
 * names the chart that is shown, so it is read before, during and after the watching.
 */
import { test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'
import { button } from './finishQuestion.ts'

test("another player's chart shows on the main one, and leaving it gives the own chart back", async () => {
  const page = await openShowcase('contest-watch?lang=en', { viewport: { width: 1200, height: 760 } })
  const shown = page.locator('output')
  await shown.getByText('Own chart').waitFor()
  await button(page, 'Watch').click()
  const banner = page.getByRole('region', { name: 'Watched chart' })
  await banner.getByText('Mirabel').waitFor()
  await shown.getByText('Player 7').waitFor()
  await photograph(page, 'contest/watch')
  await button(page, 'Show today').click()
  // The same control now offers the way back, which shows that the switch has happened.
  await button(page, 'Show snapshot').waitFor()
  await button(page, 'Exit').click()
  await shown.getByText('Own chart').waitFor()
  // Detached means that the banner has left the document, not merely that it is out of sight.
  await banner.waitFor({ state: 'detached' })
})
