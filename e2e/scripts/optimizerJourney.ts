/*
 * Holds the strategy that the optimiser's tests share, and the steps for opening the optimiser and
 * filling in a range. A test calls openOptimizer with a script and passes the dialog it gets back
 * to setRange.
 */
import type { Locator, Page } from 'playwright'
import { closeEditor, editInStudio, openStudio, runFirstBacktest } from './studioJourney.ts'

/**
 * The order of the inputs matters: the fast length is row 0 and the slow length row 1 for
 * setRange. The optimiser's pictures also make a second script by replacing pieces of this text,
 * and a replacement that finds nothing changes nothing without complaint. The first default is a
 * calculation, 2 * 5, and not a plain number.
 */
export const AVERAGES_WITH_INPUTS = `//@version=5
strategy("Averages", overlay = true, default_qty_type = strategy.percent_of_equity, default_qty_value = 50)
fastLength = input.int(2 * 5, "Fast length", minval = 2)
slowLength = input.int(30, "Slow length", minval = 2)
kind = input.string("SMA", "Kind of average", options = ["SMA", "EMA"])
fast = kind == "SMA" ? ta.sma(close, fastLength) : ta.ema(close, fastLength)
slow = ta.sma(close, slowLength)
if ta.crossover(fast, slow)
    strategy.entry("Long", strategy.long)
if ta.crossunder(fast, slow)
    strategy.close("Long")
plot(slow, "Slow")
`

/** Backtests the script in the studio, and opens the optimiser from its report. */
export async function openOptimizer(page: Page, code: string): Promise<Locator> {
  await openStudio(page)
  await editInStudio(page, code)
  await closeEditor(page)
  // A report must exist before the next click, because the optimiser is opened from there.
  await runFirstBacktest(page)
  await page.getByTestId('optimizer-btn').click()
  const dialog = page.locator('.optimizer')
  await dialog.waitFor()
  // The locator is resolved at each use, so callers can keep it when the optimiser is closed and
  // opened again.
  return dialog
}

/** The row counts from 0. */
export async function setRange(dialog: Locator, row: number, range: [min: number, max: number, step: number]) {
  // Three number fields make a row, so row 1 fills fields 3, 4 and 5 with its from, to and step.
  // This holds as long as every row above has three such fields too.
  for (const [index, value] of range.entries())
    await dialog
      .getByRole('spinbutton')
      .nth(row * 3 + index)
      .fill(String(value))
}
