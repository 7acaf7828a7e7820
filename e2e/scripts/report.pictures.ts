// A backtest's report: a gain, a loss, no trades and a look-ahead warning, wide and narrow.
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { closeEditor, editInStudio, openStudio, runFirstBacktest, studioOf, TWO_AVERAGES } from './studioJourney.ts'

/**
 * An entry is asked for on bars 0, 50, 100 and so on, but for 0.001 of a unit each time. The
 * script does place orders, so the lack of trades is down to their size.
 */
const NO_TRADES = 'strategy("Too small")\nif bar_index % 50 == 0\n    strategy.entry("Long", strategy.long, 0.001)'
/**
 * With lookahead on, each bar of a week already sees that week's closing price. The direction of
 * every entry thus rests on a price from the future, which is what brings up the warning.
 */
const LOOKING_AHEAD = `strategy("Seer", default_qty_type = strategy.percent_of_equity, default_qty_value = 50)
weekly = request.security(syminfo.tickerid, "W", close, lookahead = barmerge.lookahead_on)
strategy.entry("Ahead", weekly > close ? strategy.long : strategy.short)`

test.each([
  { theme: 'classic-dark', language: 'en', width: 1440 },
  { theme: 'eye-light', language: 'zh-CN', width: 1440 },
  { theme: 'classic-light', language: 'en', width: 1100 },
  { theme: 'eye-dark', language: 'ja', width: 1340 },
] as const)('$theme, $language, $width px', async ({ theme, language, width }) => {
  const page = await openWorkbench('/', { viewport: { width, height: 900 }, deviceScaleFactor: 1, language })
  const report = page.getByTestId('backtest-report')
  // The theme goes into the name because each case has a theme of its own, so the four runs never
  // write to the same picture.
  const shoot = (name: string) => photograph(page, `report/${theme}-${name}`, { animations: 'disabled' })
  async function write(code: string): Promise<void> {
    await editInStudio(page, code)
    await closeEditor(page)
  }
  // Waits until neither the outdated mark nor a spinner is left in the report: when the first
  // match goes, the other becomes the first. Without this a picture could still show the previous
  // script's result.
  async function rerun(code: string): Promise<void> {
    await write(code)
    await studioOf(page).locator('[data-guide-target="run-btn"]').click()
    await report.locator('.report-bar__outdated, .ks-spinner').first().waitFor({ state: 'detached' })
  }
  await page.evaluate((id) => workspaceState().setTheme(id), theme)
  await openStudio(page)
  await write(TWO_AVERAGES)
  await runFirstBacktest(page)
  await shoot('first')

  await report.locator('.report-bar__ranges > button').last().click()
  // `count` does not wait, so this is only right once the report is drawn, as it is after the
  // first picture. The layout decides which tab keys exist below.
  const isWide = (await report.locator('[data-narrow]').count()) === 0
  for (const key of isWide ? ['drawdown', 'heatmap', 'stats', 'distribution'] : ['curves', 'heatmap', 'side']) {
    await report.locator(`[data-tab-key="${key}"]`).click()
    // These two tabs hold a table with rows that open. The second row is opened, so that its
    // details are in the picture.
    if (key === 'drawdown' || key === 'side') await report.locator('td [aria-expanded]').nth(1).click()
    // In the wide layout the heatmap tab is opened but not photographed; in the narrow one it gets
    // a picture.
    if (key !== 'heatmap' || !isWide) await shoot(key)
  }
  // The hover further down needs exactly one canvas in the report, as Playwright refuses to act on
  // several matches, so the tab with the curve is opened again first.
  await report.locator(`[data-tab-key="${isWide ? 'equity' : 'curves'}"]`).click()

  await rerun(LOOKING_AHEAD)
  await report.locator('canvas').hover()
  await shoot('lookahead')
  await report.locator('.report-bar__notices').click()
  await shoot('notices')
  await page.keyboard.press('Escape')
  await rerun(NO_TRADES)
  await shoot('no-trades')
  await rerun('indicator("Two lines")\nplot(ta.rsi(close, 14), "RSI")\nplot(volume, color = color.orange)')
  // The wait in `rerun` looks inside the backtest report only, so it is also met when that report
  // is gone. This one holds the picture back until the indicator's own result is there.
  await page.getByTestId('indicator-report').waitFor()
  await shoot('indicator')
})
