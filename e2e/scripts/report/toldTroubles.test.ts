/*
 * Runs six strategies that each end in some trouble, one after another in the same studio, and has
 * the outcome of each told. The scripts are kept under the names that also serve as headings. Each
 * turn replaces the text, runs it, waits for the run to end, and opens the notices if there are
 * some. The order of the scripts matters, as the first meets the settings dialog and the steps
 * after the loop work on the failure of the last.
 */
import { test } from 'vitest'
import { RESTING_MS } from '#e2e/harness/ToldScreens.ts'
import { closeEditor, editInStudio, openStudio, studioOf } from '#e2e/scripts/studioJourney.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

/**
 * `declared` is put straight behind the title, so it has to start with a comma: ", margin_long =
 * 1" gives `strategy("Ruin", margin_long = 1)`. Left out, it adds nothing.
 */
const strategy = (title: string, orders: string, declared = '') =>
  `//@version=5\nstrategy("${title}"${declared})\n${orders}`

/** What each gives in place of a plain report. */
const TROUBLES = {
  'no entry': strategy('Sleeper', 'if close < 0\n    strategy.entry("L", strategy.long)'),
  'too little money': strategy(
    'Poor',
    'strategy.entry("L", strategy.long)\nstrategy.close("None")',
    ', initial_capital = 10, default_qty_type = strategy.percent_of_equity, default_qty_value = 50',
  ),
  'never closed': strategy('Holder', 'strategy.entry("L", strategy.long, 1)'),
  'reads the future': strategy(
    'Peeker',
    `if request.security(syminfo.tickerid, "W", close, lookahead = barmerge.lookahead_on) > close
    strategy.entry("L", strategy.long, 10)
else
    strategy.close("L")`,
  ),
  'loses everything': strategy(
    'Ruin',
    'strategy.entry("E", bar_index % 9 < 4 ? strategy.long : strategy.short)',
    ', default_qty_type = strategy.percent_of_equity, default_qty_value = 2000, margin_long = 1, margin_short = 1',
  ),
  'fails on a bar': strategy('Moody', 'log.info("Begun")\nif bar_index == 50\n    runtime.error("Too moody")'),
}

test('runs without a plain report tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/scripts/report/toldTroubles.txt', async () => {}, {
    viewport: { width: 1600, height: 1000 },
    hovered: '.script-studio',
  })
  // The log tells that the bars were at hand, which must not depend on how long the runs take.
  await page.clock.setFixedTime(RESTING_MS)
  const studio = studioOf(page)
  await openStudio(page)
  for (const [name, code] of Object.entries(TROUBLES)) {
    await editInStudio(page, code)
    await closeEditor(page)
    await studio.locator('[data-guide-target="run-btn"]').click()
    // Only the first run asks for settings, so this name has to stay the first in the list. In
    // another place the dialog would remain open and block the run.
    if (name === 'no entry') await page.locator('.ks-dialog__footer [type="submit"]').click()
    await studio.getByRole('button', { name: 'Run backtest' }).waitFor()
    await hear(name)
    const notices = studio.locator('.report-bar__notices')
    // `isVisible` answers at once without waiting, so it may only be asked after the run has
    // ended. Escape then uncovers the studio for the next script.
    if (await notices.isVisible()) {
      await press(`${name} > notices`, notices)
      await page.keyboard.press('Escape')
    }
  }
  // The log still belongs to the last script, which stops with an error on bar 50, so its last
  // button is the one beside that failure.
  await press('question about the failure', studio.getByRole('log').getByRole('button').last())
  await page.keyboard.press('Escape')
  // This text is not run again, so what is heard is the failed run's result next to a script that
  // no longer matches it.
  await editInStudio(page, TROUBLES['no entry'])
  await closeEditor(page)
  await hear('another text')
})
