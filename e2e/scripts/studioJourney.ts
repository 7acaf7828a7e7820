/*
 * Provides the steps that the studio's tests, pictures and benchmark share. For typed code the
 * order is to open the studio, enter the text, close the editor and run; the export can be read
 * only once the report is there. The steps keep no state, and those that change the page end by
 * waiting for the visible result, so the next can follow at once.
 */
import { text } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright'
import { writeCode } from './scriptJourney.ts'

/**
 * Tests rely on details of this text: the titles "Fast" and "Slow" are expected on the chart, and
 * the exit line accounts for the stop_loss rows in the export.
 */
export const TWO_AVERAGES = `//@version=5
strategy("Two averages", overlay = true, commission_value = 0.1)
fast = ta.sma(close, 10)
slow = ta.sma(close, 30)
if ta.crossover(fast, slow)
    strategy.entry("Long", strategy.long, 10)
if ta.crossunder(fast, slow)
    strategy.entry("Short", strategy.short, 10)
strategy.exit("Stop", loss_pct = 3)
plot(fast, "Fast")
plot(slow, "Slow")
`

export function studioOf(page: Page): Locator {
  return page.locator('.script-studio')
}

export async function openStudio(page: Page): Promise<void> {
  await page.keyboard.press('Alt+P')
  await studioOf(page).waitFor()
}

/** Leaves the large editor open. */
export async function editInStudio(page: Page, code: string): Promise<Locator> {
  await page.locator('.studio-bar__actions > button').first().click()
  await pasteCode(page, code)
  return page.locator('.se-code-modal')
}

/** Typed text would be indented by the editor. */
export async function pasteCode(page: Page, code: string): Promise<void> {
  // Typing a space first puts the focus into the editor, so that Control+A selects its content and
  // the paste replaces it.
  await writeCode(page, ' ')
  await page.keyboard.press('Control+A')
  await page.evaluate((text) => {
    // The event carries its own data, so the system clipboard is neither read nor changed.
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, code)
  // The last line shows that the text has arrived. Trimming matters where the code ends in a line
  // break, as the last piece would otherwise be empty and match any line.
  await page.locator('.monaco-editor .view-line', { hasText: code.trim().split('\n').at(-1)! }).waitFor()
}

export async function closeEditor(page: Page): Promise<void> {
  await page.locator('.se-code-modal__header > button').last().click()
  await page.locator('.se-code-modal').waitFor({ state: 'detached' })
}

/** Runs a strategy for the first time, with the settings as they are. */
export async function runFirstBacktest(page: Page): Promise<void> {
  await studioOf(page).locator('[data-guide-target="run-btn"]').click()
  await page.locator('.ks-dialog__footer [type="submit"]').click()
  await studioOf(page).getByTestId('backtest-report').waitFor()
}

/** The rows of the file that the report exports. */
export async function exportedTrades(page: Page): Promise<string[]> {
  await page.getByTestId('backtest-export-btn').click()
  // The wait is set up before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByTestId('backtest-export-trades').click(),
  ])
  // Drops the heading row; trimming keeps the final line break from adding an empty one. A heading
  // and two trades give two strings.
  return (await text(await download.createReadStream())).trim().split('\n').slice(1)
}
