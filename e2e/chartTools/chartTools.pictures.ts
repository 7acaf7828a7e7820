// The legend, comparisons, the replay, the intraday view and the chart settings, in the four themes and at phone width.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'

/**
 * The mouse positions below are points in a window of this size, and another size would put them
 * on other elements.
 */
const LAPTOP = { viewport: { width: 1440, height: 900 } }
/**
 * Built in Node and copied into each page, so they must stay plain data that can be serialized.
 */
const INDICATORS = [
  createIndicatorInstance('EMA', { params: { periods: [20, 60] } }),
  createIndicatorInstance('BOLL'),
  createIndicatorInstance('MACD'),
]

/**
 * Leaves the workbench with one chart that has its theme, volume and indicators. All of it is set
 * through the page's store, so the pictures don't depend on the menus for that.
 */
async function openShare(theme: ThemeId, options: Parameters<typeof openWorkbench>[1]): Promise<Page> {
  const page = await openWorkbench('/', options)
  await showGrid(page, { rows: 1, cols: 1 }, NINE_INSTRUMENTS.slice(0, 1))
  // This function runs in the page and can't see the variables of the test, which is why the theme
  // and the indicators go along as an argument.
  await page.evaluate(
    (look) => {
      workspaceState().setTheme(look.theme)
      workspaceState().updateChartSettings({ showVolume: true })
      look.indicators.forEach(workspaceState().addIndicator)
    },
    { theme, indicators: INDICATORS },
  )
  // Adding an indicator doesn't mean that its values are there. A picture taken before the first
  // panel has a bar time could show it empty.
  await page.waitForFunction(() => hostedChart.controller.getContext().subIndicators[0]?.firstBarTime)
  return page
}

/** A replay refuses it. */
async function showIntraday(page: Page): Promise<void> {
  await page.evaluate(() => workspaceState().setReplayMode(false))
  await page.keyboard.press('F5')
}

test.each([
  { theme: 'classic-dark', language: 'en' },
  { theme: 'eye-light', language: 'zh-CN' },
] as const)('$theme, $language', async ({ theme, language }) => {
  const page = await openShare(theme, { ...LAPTOP, language })
  // The theme is part of the picture's name, so the two rows of the table don't overwrite each
  // other's pictures.
  const shoot = (name: string) => photograph(page, `${theme}-${name}`)
  await page.locator('[data-row="compare"]').click()
  for (let i = 0; i < 2; i++) await page.locator('.compare-popover__picks button').first().click()
  // Index 1 is the second row, so this waits until both picks have a comparison row with its sign.
  await page.locator('.legend-row--comparison [data-sign]').nth(1).waitFor()
  await shoot('compare')
  await page.getByRole('combobox').fill('000')
  await page.locator('.compare-popover').getByRole('option').first().waitFor()
  await shoot('compare-search')
  await page.mouse.click(900, 500)

  await page.locator('[data-row="replay"]').click()
  await page.locator('.scissors-hint').waitFor()
  await page.mouse.move(700, 300)
  await shoot('scissors')
  // The click falls where the mouse already rests, so the replay is cut at the place that the
  // scissors picture shows.
  await page.mouse.click(700, 300)
  await page.locator('.replay-controls').waitFor()
  await page.locator('.indicator-panel .legend-row__name').first().hover()
  await shoot('replay')

  await showIntraday(page)
  await page.locator('.intraday canvas').first().waitFor()
  // With steps the page gets several mouse moves on the way instead of a single jump to the end.
  await page.mouse.move(200, 300, { steps: 3 })
  await shoot('intraday')
  await page.locator('.intraday__days > *').last().click()
  await page.waitForLoadState('load')
  await page.mouse.move(500, 300, { steps: 30 })
  await shoot('intraday-days')

  // The same key leads back from the intraday view. The chart type is changed after the daily bars
  // are there again.
  await page.keyboard.press('F5')
  await waitForSeries(page, { timeframe: '1d' })
  await page.evaluate(() => workspaceState().updateChartSettings({ chartType: 'line_break' }))
  await page.locator('[data-row="settings"]').click()
  await page.locator('[role="tab"]:has(.lucide-chart-candlestick)').click()
  await page.locator('.number-setting input').first().fill('250')
  await page.keyboard.press('Enter')
  await shoot('settings')
  await page.locator('.ks-settings-section__toggle').click()
  // Two digits make no complete colour, so the picture shows the field in the middle of typing.
  await page.locator('.color-row input:not([type="color"])').first().fill('#12')
  await shoot('settings-colors')
})

test('nine charts', async () => {
  const page = await openShare('eye-dark', LAPTOP)
  // `openShare` has set up a single chart, and the grid grows to nine after that.
  await showGrid(page, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  await page.locator('[data-row="replay"]').click()
  await page.locator('.chart-container').first().click()
  await photograph(page, 'nine')
  await showIntraday(page)
  await page.locator('.intraday canvas').nth(5).waitFor()
  await photograph(page, 'nine-intraday')
})

test('phone', async () => {
  const page = await openShare('classic-light', { ...PHONE, language: 'zh-CN' })
  await page.locator('.indicator-panel__header button').first().click()
  await page.evaluate(() => {
    workspaceState().setReplayMode(true)
    // No series has this many bars, so the index lies past the end without the test having to know
    // the bar count.
    workspaceState().setReplayIndex(Number.MAX_SAFE_INTEGER)
  })
  await page.locator('.replay-controls').waitFor()
  await photograph(page, 'phone-replay')
  await showIntraday(page)
  await page.locator('.intraday canvas').first().waitFor()
  await photograph(page, 'phone-intraday')
})
