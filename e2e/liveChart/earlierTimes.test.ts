// The ways to a time that lies before the first 1,000 bars, from a chart that has only these.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import type { RegressionTrendDrawing } from '#chart/drawings/channels/RegressionTrendDrawing.ts'
import { ask, openAgent } from '#e2e/agent/agentJourney.ts'
import { showGrid } from '#e2e/workbench/grid.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { showTimeframe, waitForSeries } from './openChart.ts'

/** The first hourly bars reach back 42 days. */
const DAYS_BACK = 120

/**
 * Gives the age in days of the oldest bar the page holds, so it grows when earlier history
 * arrives. `DAY_MS` is handed over as an argument because a function run by `evaluate` cannot see
 * this module's variables.
 */
const daysLoaded = (page: Page) =>
  page.evaluate((dayMs) => (Date.now() - hostedChart.controller.getViewport().getAllCandles().time[0]!) / dayMs, DAY_MS)

/** The day at the right edge of each chart. */
const daysShown = (page: Page) =>
  page.evaluate(() =>
    gridCharts.map(({ controller }) => {
      // `end` indexes the whole list of candles, so the time found there belongs to the bar at the
      // right edge.
      const { candles, end } = controller.getViewport().getVisibleRange()
      return new Date(candles.time[end]!).toISOString().slice(0, 10)
    }),
  )

/** How many bars the regression counts. */
const barsCounted = (page: Page) =>
  page.evaluate(() => {
    // Before the drawings exist this yields undefined instead of throwing, so a poll can simply
    // try again.
    const [drawing] = hostedChart.status.getState().drawings?.manager.getDrawings() ?? []
    return (drawing as RegressionTrendDrawing | undefined)?.fit?.count
  })

test('a jump, an undo, another timeframe, a linked chart and a regression reach a time before the first bars', async () => {
  const { page, panel } = await openAgent()
  await showTimeframe(page, '1h')
  // If the first bars already reached this far, the jump would prove nothing.
  expect(await daysLoaded(page)).toBeLessThan(DAYS_BACK)
  const month = new Date(Date.now() - DAYS_BACK * DAY_MS).toLocaleString('en', { month: 'long', year: 'numeric' })
  const jump = await ask(panel, `Zoom into ${month}`)
  await jump.getByRole('button', { name: 'Undo' }).waitFor()
  const shown = await daysShown(page)
  // The day 120 days back may be the first of a month with 31 days, whose last day is then 90 days
  // back. More than 89 days is therefore what a view anywhere in that month needs.
  expect(await daysLoaded(page)).toBeGreaterThan(DAYS_BACK - 31)

  const change = await ask(panel, 'Show weekly bars')
  await waitForSeries(page, { timeframe: '1w' })
  await change.getByRole('button', { name: 'Undo' }).click()
  await change.locator('.action-card[data-state="undone"]').waitFor()
  expect(await daysShown(page)).toEqual(shown)
  await showTimeframe(page, '30m')
  await expect.poll(() => daysShown(page)).toEqual(shown)

  await showGrid(page, { rows: 1, cols: 2 }, ['BTC/USDT FX crypto', 'ETH/USDT FX crypto'])
  await chooseFromMenu(page, 'display', 'Link charts')
  // Only the first chart is scrolled. The second has to follow through the link until both show
  // the same day.
  await page.evaluate(() => gridCharts[0]!.controller.scrollToIndex(0))
  await expect.poll(async () => new Set(await daysShown(page)).size).toBe(1)
  // ISO days sort as text in the order of time, so `<` means earlier here.
  expect((await daysShown(page))[0]! < shown[0]!).toBe(true)

  // Both ends count: 120 days are 2,880 hourly steps, which makes 2,881 bars.
  const count = DAYS_BACK * 24 + 1
  await page.evaluate(
    ([hourMs, days]) => {
      workspaceState().setChartLayout({ rows: 1, cols: 1 })
      workspaceState().setTimeframe('1h')
      // Rounded down to a full hour, so that both points fall on the start of an hourly bar. The
      // later point lies a day back, where newly arriving bars do not change the count.
      const now = Math.floor(Date.now() / hourMs!) * hourMs!
      const points = [now - (days! + 1) * 24 * hourMs!, now - 24 * hourMs!].map((time) => ({ time, price: 100_000 }))
      hostedChart.status.getState().drawings!.manager.addExternalDrawing({ id: 'r', type: 'regressionTrend', points })
    },
    [HOUR_MS, DAYS_BACK],
  )
  await expect.poll(() => barsCounted(page)).toBe(count)
  await page.reload()
  // The reload empties the page's memory. The drawing must come back, and with it the bars over
  // its whole length, before the count is right again.
  await expect.poll(() => barsCounted(page)).toBe(count)
})
