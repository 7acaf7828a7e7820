/*
 * Takes one script through the optimiser: its ranges are set, swept, validated and sorted, and the
 * best row is written into the script. A backtest in the studio must then show the same figures as
 * that row, which ties the optimiser's calculation to the studio's. At the end a much larger sweep
 * is started and stopped. The ranges set at the beginning are still in force there, and the
 * expected number of combinations depends on them.
 */
import { expect, test } from 'vitest'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { AVERAGES_WITH_INPUTS, openOptimizer, setRange } from './optimizerJourney.ts'
import { studioOf } from './studioJourney.ts'

test('inputs are swept, checked walk-forward and written back, and the studio then shows the best row', async () => {
  const page = await openWorkbench('/', { viewport: { width: 1600, height: 900 } })
  const dialog = await openOptimizer(page, AVERAGES_WITH_INPUTS)
  const button = (name: string) => dialog.getByRole('button', { name })

  // A step of 0 would never get from 4 to 12, so the dialog has to ask for a larger one.
  await setRange(dialog, 0, [4, 12, 0])
  await dialog.getByText('Enter a step above 0').waitFor()
  await setRange(dialog, 0, [4, 12, 4])
  await setRange(dialog, 1, [20, 40, 20])
  await dialog.getByRole('checkbox', { name: 'Vary Kind of average' }).check()
  // Fast lengths 4, 8 and 12, slow lengths 20 and 40, and two kinds of average: 3 × 2 × 2 = 12.
  await dialog.getByText('12 combinations').waitFor()
  await button('Start optimization').click()
  await dialog.getByText('Tested 12 of 12').waitFor()

  await button('Validate').click()
  await dialog.getByText(/of 5 windows made a profit/).waitFor()

  await button('Sort by Return').click()
  // The texts are read before the values are applied, while the best row is still the selected
  // one.
  const best = await dialog.locator('[aria-selected="true"] [role="cell"]').allInnerTexts()
  // The first four cells are passed over; the figures compared with the report begin at the fifth.
  const [returnPct, winRate, drawdown, sharpe] = best.slice(4)
  await button('Apply to script').click()
  await page.getByText('Values written into the script').waitFor()
  // The results came from these very inputs, so writing them into the script must not mark the
  // results as out of date. The check follows the notice, when the script has already changed.
  expect(await dialog.getByText('Optimize again to update them').count()).toBe(0)
  await button('Close').click()
  await studioOf(page).locator('[data-guide-target="run-btn"]').click()
  const summary = () => studioOf(page).locator('.report-summary').innerText()
  // The report changes some time after the click, so the summary is read again and again until
  // each figure appears in it.
  for (const figure of [returnPct, winRate, drawdown, sharpe]) await expect.poll(summary).toContain(figure)

  await page.getByTestId('optimizer-btn').click()
  // From 20 to 300 in steps of 1 there are 281 slow lengths. With the three fast lengths and two
  // averages kept from before, that makes the 1,686 expected below.
  await setRange(dialog, 1, [20, 300, 1])
  await button('Start optimization').click()
  // A run that is stopped before its first row leaves the earlier results in place.
  await dialog.getByText(/Optimizing… [1-9]/).waitFor()
  await button('Stop').click()
  await dialog.getByText(/Stopped after \d+ of 1,686/).waitFor()
})
