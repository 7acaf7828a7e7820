/*
 * Checks that the indicator values of a replay equal those of the same bar on the live chart. The
 * journey comes to a replay bar by a click, by a change of timeframe and by a date, and records
 * the time and the values each time. After the replay has ended, it loads older history for each
 * record, puts the crosshair on the recorded time and compares. The records must be complete
 * before the replay is left, because the live chart has later bars as well.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { showTimeframe, typeSymbol } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'

/** The first page of hourly bars begins a little over 41 days ago. */
const NEAR_FIRST_HOUR_MS = 40 * DAY_MS
/**
 * Lies before the first page of hourly bars, so a replay that goes there needs older bars than
 * that page has.
 */
const BEFORE_FIRST_HOUR_MS = 60 * DAY_MS

/** The indicators at the crosshair, or else at the last bar. */
function readValues(page: Page) {
  return page.evaluate(() => {
    const { controller } = hostedChart
    const { items, hoverIndex } = controller.getIndicatorLegendSnapshot()
    const values = items.flatMap((item) => item.values.map(({ label, displayValue }) => `${label} ${displayValue}`))
    // The time is part of the result, so a comparison also fails when the values belong to another
    // bar.
    return { time: controller.getViewport().getAllCandles().time[hoverIndex]!, values }
  })
}

async function startReplay(page: Page): Promise<void> {
  await page.locator('[data-row="replay"]').click()
  await page.getByText('Choose the bar to start from').waitFor()
}

async function clickBarAt(page: Page, timeMs: number): Promise<void> {
  const x = await page.evaluate((time) => {
    const { controller } = hostedChart
    // A time between two bars can give a fraction, and 120.7 becomes bar 120.
    const index = Math.floor(controller.getViewport().timeToIndex(time))
    // Scrolled first, because a bar's place on the screen depends on the scroll position, and a
    // bar out of view can't be clicked.
    controller.scrollToIndex(index)
    return controller.slotOfBar(index).x
  }, timeMs)
  await page.locator('.chart-container').click({ position: { x, y: 300 } })
  await page.locator('.replay-controls').waitFor()
}

test('a replay shows the values that its bar has on the live chart, however it came there', async () => {
  const page = await openWorkbench()
  await typeSymbol(page, 'BTC/USDT', 'BTC/USDT')
  await page.evaluate(
    (indicators) => indicators.forEach((indicator) => workspaceState().addIndicator(indicator)),
    ['MACD', 'EMA'].map((type) => createIndicatorInstance(type)),
  )
  // Their rows have no values until the code that computes them has loaded.
  await page.waitForFunction(() => {
    const { items } = hostedChart.controller.getIndicatorLegendSnapshot()
    return ['builtin_MACD', 'builtin_EMA'].every((id) => items.find((item) => item.id === id)?.values.length)
  })
  const replayed: Record<string, Awaited<ReturnType<typeof readValues>>> = {}
  // Read once and from the page's clock, so that the click and the date count back from the same
  // moment.
  const now = await page.evaluate(() => Date.now())

  await showTimeframe(page, '1d')
  await startReplay(page)
  await clickBarAt(page, now - NEAR_FIRST_HOUR_MS)
  replayed['1d by a click'] = await readValues(page)
  await showTimeframe(page, '1h')
  await page.waitForFunction(() => workspaceState().replaySnapshot?.timeframe === '1h')
  replayed['1h by its timeframe'] = await readValues(page)

  await page.locator('.replay-controls__date').click()
  // The first ten characters of the ISO form are the day in UTC, such as 2026-04-16.
  const date = new Date(now - BEFORE_FIRST_HOUR_MS).toISOString().slice(0, 10)
  await page.getByLabel('Replay date').fill(date)
  await page.getByRole('button', { name: 'Go', exact: true }).click()
  // Until the control shows the new date, the chart may still have the bar of the step before.
  await page.locator('.replay-controls__date').filter({ hasText: date }).waitFor()
  replayed['1h by a date'] = await readValues(page)

  await page.locator('[data-row="replay"]').click()
  await page.locator('.replay-bar').waitFor({ state: 'detached' })
  for (const [way, { time, values }] of Object.entries(replayed)) {
    // The names of the records must begin with a timeframe of two characters: '1h by a date' gives
    // '1h'.
    const timeframe = way.slice(0, 2)
    await showTimeframe(page, timeframe)
    await page.evaluate(
      async ({ time, warmUpMs }) => {
        const { controller, history } = hostedChart
        // An average such as the EMA depends on how many bars came before, so the live chart needs
        // a long run-up: 400 days for daily bars, 400 hours or nearly 17 days for hourly ones. The
        // first bar is read anew after each page.
        while (controller.getViewport().getAllCandles().time[0]! > time - warmUpMs) await history.nextPage()
        controller.setExternalCrosshairByTime(time)
      },
      { time, warmUpMs: 400 * (timeframe === '1d' ? DAY_MS : HOUR_MS) },
    )
    expect(await readValues(page), way).toEqual({ time, values })
  }
})
