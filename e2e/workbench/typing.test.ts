/*
 * Checks that typing a code finds an instrument whatever was clicked before. Each step moves the
 * focus elsewhere, to a button, a list row, a dialog or a drawing, and then types without clicking
 * the chart again. The tests read the result from the active chart's session in the page, not from
 * the screen.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { NINE_INSTRUMENTS, showGrid } from './grid.ts'
import { cellOf, openWorkbench } from './openWorkbench.ts'

/** Undefined while the chart is loading: a click would meet the cover that then lies over it. */
const shownCodeOf = (page: Page) =>
  page.evaluate(() => {
    const session = gridCharts[workspaceState().activeChartIndex]?.session
    // Cuts the market off, so 600519.SH reads as 600519 and can be compared with what was typed.
    return session?.freshness === 'fresh' && session.candles.length > 0 ? session.symbol?.code.split('.')[0] : undefined
  })

test.each([
  { charts: 'one chart', layout: { rows: 1, cols: 1 }, chartIndex: 0 },
  { charts: 'four charts', layout: { rows: 2, cols: 2 }, chartIndex: 2 },
])('with $charts, whoever turns from the mouse to the keyboard finds the next instrument', async (grid) => {
  const page = await openWorkbench()
  const { keyboard } = page
  const cell = cellOf(page, grid.chartIndex)
  const chart = cell.locator('.chart-container')
  await page.evaluate((rsi) => workspaceState().addIndicator(rsi), createIndicatorInstance('RSI'))
  // Fills the grid just up to the tested cell: chart index 2 takes three instruments, index 0
  // takes one.
  await showGrid(page, grid.layout, NINE_INSTRUMENTS.slice(0, grid.chartIndex + 1))
  await chart.click({ position: { x: 200, y: 100 } })
  // Types in lower case but expects the code as the catalogue writes it. The calls alternate
  // between AAPL and 00700, so a search that did nothing would leave the wrong code and fail.
  const findByTyping = async (code: string) => {
    await keyboard.type(code.toLowerCase())
    await keyboard.press('Enter')
    await expect.poll(() => shownCodeOf(page)).toBe(code)
  }

  await page.getByRole('button', { name: '1W', exact: true }).click()
  await findByTyping('AAPL')

  await rowOf(page, '600519.SH').click()
  await expect.poll(() => shownCodeOf(page)).toBe('600519')
  await findByTyping('00700')

  await cell.locator('.legend-row__name').first().click()
  await page.getByRole('dialog').waitFor()
  await keyboard.press('Escape')
  // The dialog must be gone before the typing starts, or its first letters could still land in it.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await findByTyping('AAPL')

  await page.getByRole('button', { name: 'Open settings' }).click()
  await page.getByRole('dialog').waitFor()
  await keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await findByTyping('00700')

  await chart.click({ button: 'right', position: { x: 200, y: 100 } })
  await page.getByRole('menuitem', { name: 'Alert at this price' }).click()
  await page.getByRole('dialog').waitFor()
  await keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await findByTyping('AAPL')

  await keyboard.press('Alt+x')
  await chart.click({ position: { x: 200, y: 150 } })
  await keyboard.type('Note')
  // Ends the text entry, so that the code typed next does not become part of the note.
  await keyboard.press('Control+Enter')
  await findByTyping('00700')
})

test('in a narrow window, too, a code can be typed after a click on one of the bars', async () => {
  const page = await openWorkbench('/', { viewport: { width: 700, height: 900 } })
  const steps = {
    AAPL: () => page.getByRole('button', { name: '1W', exact: true }).click(),
    async '00700'() {
      await page.locator('.bottom-bar [data-row="news"]').click()
      await page.locator('.bottom-bar').getByRole('button', { name: 'Chart' }).click()
    },
  }
  // The steps run in the order written: with its leading zeros, 00700 is not an array index, and
  // such keys would otherwise come first.
  for (const [code, click] of Object.entries(steps)) {
    await click()
    await page.keyboard.type(code.toLowerCase())
    await page.keyboard.press('Enter')
    await expect.poll(() => shownCodeOf(page)).toBe(code)
  }
})
