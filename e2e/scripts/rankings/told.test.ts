/*
 * Walks through the optimiser, its walk-forward check and the two scans, and hears each state
 * under a heading of its own. The strategies are stored for the account beforehand, while the
 * optimiser's scripts are typed into the studio. The two halves are linked by the studio: the
 * edited script left there by the first is what the first scan's loading has to replace. Both
 * scans go through one loop, with branches where their settings differ.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { AVERAGES_WITH_INPUTS, openOptimizer, setRange } from '#e2e/scripts/optimizerJourney.ts'
import { chooseScan, startScan, STRATEGIES } from '#e2e/scripts/scansJourney.ts'
import { closeEditor, editInStudio, studioOf } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** Some of its values never trade, one fails, and one loses everything. */
const MOODY = `//@version=5
strategy("Moody", default_qty_type = strategy.percent_of_equity, default_qty_value = 100)
mood = input.int(1, "Mood", minval = 0)
if mood == 3
    runtime.error("Too moody")
if mood > 0 and ta.crossover(close, ta.sma(close, 10 * mood))
    strategy.entry("Long", strategy.long)
if ta.crossunder(close, ta.sma(close, 10))
    strategy.close("Long")
`
/** It bets far more than it has. */
const RUIN = `//@version=5
strategy("Ruin", default_qty_type = strategy.percent_of_equity, default_qty_value = 2000, margin_long = 1, margin_short = 1)
strategy.entry("Long", strategy.long)
`

test('the optimiser, its check and both scans tell what is written down of them', async () => {
  const { page, hear, hearChoices } = await openAccustomed(
    'e2e/scripts/rankings/told.txt',
    async ({ call }) => {
      // The title doubles as the local id, so titles must differ. Peeker alone is stored as a
      // favourite.
      const scripts = Object.entries({ ...STRATEGIES, Ruin: RUIN }).map(([title, code]) => ({
        localId: title,
        title,
        code,
        kind: 'strategy',
        favorited: title === 'Peeker',
      }))
      await call(ROUTES.scriptsSync, { scripts })
    },
    { viewport: { width: 1600, height: 1000 } },
  )
  // Every column is clicked in turn and the table heard after each, so each telling shows the
  // order left by that column.
  const sortByEach = async (screen: string, table: Locator) => {
    const columns = table.locator('.ranking-table__sort')
    // The names are read once before the first click, so the loop is not disturbed by what sorting
    // does to the headings. A name must not be part of another, as the click needs a single match.
    for (const name of await columns.allTextContents()) {
      await columns.filter({ hasText: name }).click()
      await hear(`${screen} > ${name}`)
    }
  }
  const optimizer = await openOptimizer(page, AVERAGES_WITH_INPUTS)
  await hear('optimiser')
  await setRange(optimizer, 0, [4, 12, 4])
  await setRange(optimizer, 1, [20, 40, 20])
  await optimizer.getByRole('checkbox', { name: 'Vary Kind of average' }).check()
  await hear('optimiser > ranges')
  await optimizer.getByRole('button', { name: 'Start optimization' }).click()
  // Three fast lengths, two slow ones and two averages make the twelve; the results are heard when
  // the last has been tested.
  await optimizer.getByText('Tested 12 of 12').waitFor()
  await hear('optimiser > results')
  await sortByEach('optimiser > results', optimizer)
  await optimizer.getByRole('button', { name: 'Validate' }).click()
  await optimizer.locator('.walk-forward').waitFor()
  await hear('optimiser > walk-forward')
  await optimizer.getByRole('button', { name: 'Apply to script' }).click()
  await hear('optimiser > applied')
  await page.keyboard.press('Escape')
  // The new script replaces the old one in the studio, so the optimiser has to find other inputs
  // when it is opened again.
  await editInStudio(page, MOODY)
  await closeEditor(page)
  await studioOf(page).locator('[data-guide-target="run-btn"]').click()
  // The report must belong to the new script before the optimiser is opened from it.
  await studioOf(page).getByText('Outdated', { exact: true }).waitFor({ state: 'detached' })
  await page.getByTestId('optimizer-btn').click()
  // The moods are 0, 1, 2, 3 and 4. With 0 the condition for entering is never true, and 3 raises
  // the script's own error, yet both count among the five tested.
  await setRange(optimizer, 0, [0, 4, 1])
  await optimizer.getByRole('button', { name: 'Start optimization' }).click()
  await optimizer.getByText('Tested 5 of 5').waitFor()
  await hear('optimiser > moody')
  await page.keyboard.press('Escape')

  const dialog = page.getByRole('dialog')
  for (const scan of ['single', 'cross'] as const) {
    await chooseScan(page, scan)
    await dialog.locator('.scan-settings').waitFor()
    await hear(`${scan} > settings`)
    // The choices are heard for one scan, and before anything in its settings is changed.
    if (scan === 'single')
      await hearChoices('single > settings', dialog.locator('.ks-filter-chips, .scan-settings__scopes'))
    if (scan === 'cross') {
      // Its market never rests, so its rows would change places.
      await dialog.getByRole('checkbox', { name: /BTC/ }).uncheck()
      await dialog.getByRole('button', { name: /Pick by hand/ }).click()
      // After switching to picking by hand, two strategies are ticked for this scan, while the
      // other scan takes them all.
      for (const name of ['Follower', 'Sleeper']) await dialog.getByRole('checkbox', { name }).check()
    } else {
      await dialog.getByRole('button', { name: 'All strategies' }).click()
      await dialog.getByText('Long and short', { exact: true }).click()
    }
    await dialog.getByRole('button', { name: 'Daily · All', exact: true }).click()
    await startScan(page)
    await hear(`${scan} > result`)
    await sortByEach(`${scan} > result`, dialog)
    // Follower may occur in several rows, and the last in the order left by the final sorting is
    // opened.
    await dialog.locator('.ranking-table__row', { hasText: 'Follower' }).last().click()
    // During the first scan the studio still holds the edited Moody, so loading asks whether to
    // discard it. In the second round it holds Follower as it was loaded, and no question is
    // answered.
    if (scan === 'single') {
      await hear('single > discard')
      await page.getByRole('button', { name: 'Load script' }).click()
    }
    await studioOf(page).locator('.studio-script-name', { hasText: 'Follower' }).waitFor()
    // The name alone is not enough: the run button is back under this name when the studio has
    // finished its work.
    await studioOf(page).getByRole('button', { name: 'Run backtest' }).waitFor()
    await hear(`${scan} > opened row`)
    // Choosing the same scan again has to bring back its result, which is heard before it is
    // cleared.
    await chooseScan(page, scan)
    await hear(`${scan} > again`)
    await dialog.getByRole('button', { name: 'Clear result' }).click()
    await hear(`${scan} > cleared`)
    await page.keyboard.press('Escape')
  }
})
