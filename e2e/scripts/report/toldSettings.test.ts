/*
 * Takes the backtest settings through refusal, correction, cancelling, saving and a reload, and
 * has the dialog and the report told on the way. One script runs throughout, and only its settings
 * change: short only at first, later long only. `walk` gets named steps that build on each other,
 * while `hear` tells a single state. The order matters, since each state comes from the settings
 * stored by the steps before it, and the last part checks that they and the studio's height
 * outlast a reload.
 */
import { expect, test } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { closeEditor, editInStudio, openStudio, studioOf } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

/** It goes both ways, so that each direction alone has trades. */
const TURNS = `//@version=5
strategy("Turns", default_qty_type = strategy.percent_of_equity, default_qty_value = 40)
slow = ta.sma(close, 30)
if ta.crossover(close, slow)
    strategy.entry("Up", strategy.long)
if ta.crossunder(close, slow)
    strategy.entry("Down", strategy.short)
`
/**
 * One wrong value for each field: a word for a number, 200 percent of the equity, a commission of
 * 50 percent, a broken number of ticks and a lot of zero.
 */
const BAD = {
  'Initial capital': 'much',
  'Position size (% of equity)': '200',
  'Commission (%)': '50',
  'Slippage (ticks)': '1.5',
  'Lot size': '0',
}
/**
 * The initial capital is missing because it is corrected in a step of its own, before the dates
 * and before these.
 */
const GOOD = {
  'Position size (% of equity)': '30',
  'Commission (%)': '0.05',
  'Slippage (ticks)': '2',
  'Lot size': '10',
}

test('settings that are corrected, kept and read again tell what is written down of them', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/scripts/report/toldSettings.txt', async () => {}, {
    viewport: { width: 1600, height: 1000 },
    hovered: '.script-studio',
    tellsLists: true,
  })
  const studio = studioOf(page)
  const dialog = page.getByRole('dialog', { name: 'Backtest settings' })
  const submit = dialog.locator('[type="submit"]')
  const run = studio.locator('[data-guide-target="run-btn"]')
  // Without `exact`, a label would also match as part of a longer one.
  const fill = async (values: Record<string, string>) => {
    for (const [name, value] of Object.entries(values)) await dialog.getByLabel(name, { exact: true }).fill(value)
  }
  const choose = (name: string, option: string) =>
    dialog.getByLabel(name, { exact: true }).selectOption({ label: option })
  const openSettings = async () => {
    await studio.getByRole('button', { name: 'Run options' }).click()
    await page.getByRole('menuitem').click()
    await dialog.waitFor()
  }
  const cancel = () => dialog.getByRole('button', { name: 'Cancel' }).click()
  // This is met at once if nothing is marked as outdated, so it says something only after a change
  // that set the mark, as in the run for long only.
  const finished = () => studio.getByText('Outdated', { exact: true }).waitFor({ state: 'detached' })

  await openStudio(page)
  await editInStudio(page, TURNS)
  await closeEditor(page)
  await run.click()
  // The steps run on one open dialog, and string keys keep the order they are written in. The
  // range starts on 2025-06-30 and ends on 2024-01-02, and the third step swaps the two. After
  // each correction fewer complaints should be left.
  await walk('settings', {
    refused: async () => {
      await fill(BAD)
      // The range has to be Custom before the fields From and To can be filled.
      await choose('Range', 'Custom')
      await fill({ From: '2025-06-30', To: '2024-01-02' })
      await submit.click()
    },
    'one corrected': () => fill({ 'Initial capital': '1,000,000' }),
    'dates corrected': () => fill({ From: '2024-01-02', To: '2025-06-30' }),
    'all corrected': () => fill(GOOD),
  })
  // The script enters both ways, so with this choice only the crossings below the average open
  // trades.
  await choose('Direction', 'Short only')
  await choose('Fill timing', "Signal bar's close")
  await submit.click()
  await studio.getByTestId('backtest-report').waitFor()
  await hear('report')
  // The dates are changed in the report itself here, not in the dialog. An end on 2024-12-31 lies
  // two days before the start on 2025-01-02; 2025-03-31 puts that right.
  await walk('report', {
    rules: () => studio.getByRole('button', { name: 'Rules' }).click(),
    'other dates': async () => {
      await page.keyboard.press('Escape')
      await studio.getByLabel('Start date').fill('2025-01-02')
    },
    'dates the wrong way round': () => studio.getByLabel('End date').fill('2024-12-31'),
    'dates put right': () => studio.getByLabel('End date').fill('2025-03-31'),
  })
  // Whatever a step opens is closed by the next one, so that it does not cover what follows.
  await walk('report', {
    'question about the result': () =>
      studio.locator('.report-summary .ask-ai, .report-summary button').first().click(),
    'no question': () => page.keyboard.press('Escape'),
    'question about a trade': () => studio.locator('.report-trades__actions button').first().click(),
    'no question about a trade': () => page.keyboard.press('Escape'),
    optimizer: () => page.getByTestId('optimizer-btn').click(),
    'no optimizer': () => page.keyboard.press('Escape'),
    'two trades opened': async () => {
      // `exact` keeps Trade 11 from also matching a Trade 110. A row that has been opened is
      // called Hide instead of Show, which is how the step after closes only the first.
      await studio.getByRole('button', { name: 'Show the fills of Trade 11', exact: true }).click()
      await studio.getByRole('button', { name: 'Show the fills of Trade 13', exact: true }).click()
    },
    'the first one closed': () => studio.getByRole('button', { name: 'Hide the fills of Trade 11' }).click(),
    exported: async () => {
      await page.getByTestId('backtest-export-btn').click()
      await page.getByTestId('backtest-export-trades').click()
    },
    console: () => studio.getByRole('tab', { name: /^Console/ }).click(),
    'emptied console': () => studio.getByRole('button', { name: 'Clear log' }).click(),
  })
  await openSettings()
  await hear('settings > again')
  // These two changes are there to be thrown away: the telling after Cancel must show the dialog
  // as it was, with the direction and the lot size from before.
  await choose('Direction', 'Long only')
  await fill({ 'Lot size': '' })
  await cancel()
  await openSettings()
  await hear('settings > after Cancel')
  await choose('Direction', 'Long only')
  await choose('Fill timing', 'As the script says')
  await choose('Range', '3Y')
  // The very first submit started a run by itself. This one only stores the settings and leaves
  // the report outdated, so the run button has to be pressed afterwards.
  await submit.click()
  await hear('outdated')
  await run.click()
  await finished()
  await hear('long only')
  await openSettings()
  // The stored range is 3Y by now, so this shows which dates Custom offers after a fixed range.
  // Cancel keeps 3Y for the check after the reload.
  await choose('Range', 'Custom')
  await hear('settings > custom dates again')
  await cancel()
  const height = studio.getByRole('separator', { name: /Height/ })
  await height.press('ArrowUp')
  // The height is polled because it follows the key press with a delay. The same 52 must come back
  // after the reload, so the reload may not start earlier.
  await expect.poll(() => height.getAttribute('aria-valuenow')).toBe('52')

  await page.reload()
  await waitForSeries(page)
  await openStudio(page)
  await hear('reloaded')
  await expect.poll(() => height.getAttribute('aria-valuenow')).toBe('52')
  await openSettings()
  await hear('settings > reloaded')
  await cancel()
})
