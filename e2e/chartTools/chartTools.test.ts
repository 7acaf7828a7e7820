// Comparing, the intraday view, a replay and the keys, as a trader uses them in the workbench.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { showTimeframe, typeSymbol, viewOf, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

/**
 * Starts a journey on a share that has an intraday view, in contrast to BTC/USDT, which has none.
 */
async function openShare(): Promise<Page> {
  const page = await openWorkbench()
  await typeSymbol(page, '600519', '600519')
  return page
}

test('two compared instruments come along into earlier history, and the keys move the chart', async () => {
  const page = await openShare()
  await page.locator('[data-row="compare"]').click()
  await page.locator('.compare-popover__picks button').first().click()
  await page.getByRole('combobox').fill('BTC/USDT')
  await page.locator('.compare-popover').getByRole('option').first().click()
  await page.keyboard.press('Escape')
  // One comparison came from the suggested picks and one from the search. Their rows may appear a
  // moment after the clicks, hence the poll.
  await expect.poll(() => page.locator('.legend-row--comparison [data-sign]').count()).toBe(2)
  expect(await page.locator('[data-row="compare"]').textContent()).toBe('Compare 2')

  // Taken before any key is pressed: the right edge and the bar count are what the later steps are
  // measured against.
  const latest = await viewOf(page)
  await page.locator('.chart-container').focus()
  for (let presses = 0; presses < 5; presses++) await page.keyboard.press('ArrowLeft')
  expect((await viewOf(page)).rightEdgeTime).toBeLessThan(latest.rightEdgeTime)
  await page.keyboard.press('Home')
  // Home has to bring in older bars. The comparison must then be longer than the share's series
  // was before, and have a price at the very first bar. With 500 bars before, a length of 500
  // isn't enough, and a NaN in front fails too, since NaN > 0 is false.
  await page.waitForFunction((barCount) => {
    const { aligned } = hostedChart.controller.getContext().comparisonSeries[0]!
    return aligned.length > barCount && aligned[0]! > 0
  }, latest.barCount)
  await page.keyboard.press('End')
  // At least, not equal, because a new bar may have moved the right edge on in the meantime.
  expect((await viewOf(page)).rightEdgeTime).toBeGreaterThanOrEqual(latest.rightEdgeTime)

  await page.locator('[data-row="compare"]').click()
  const popover = page.locator('.compare-popover')
  await popover.getByRole('button', { name: 'Percent scale' }).click()
  await popover.getByRole('button', { name: 'Remove BTC/USDT' }).click()
  const names = page.locator('.legend-row--comparison .legend-row__name')
  // The list must have exactly one name, and that one must not be BTC's.
  await expect.poll(() => names.allTextContents()).toEqual([expect.not.stringContaining('BTC')])
  await popover.getByRole('button', { name: 'Remove all' }).click()
  await expect.poll(() => names.count()).toBe(0)
  // The scale was chosen while there were comparisons, and it has to outlast the last of them.
  expect(await page.evaluate(() => workspaceState().chartSettings.scaleType)).toBe('percent')
})

test('F5 shows the day with its auction and back, and says so where there is no such view', async () => {
  const page = await openShare()
  await page.keyboard.press('F5')
  await page.getByRole('group', { name: 'Opening call auction' }).getByText('Vol ratio').waitFor()
  await page.getByRole('radio', { name: '5D', exact: true }).click()
  await page.locator('.intraday canvas').first().waitFor()
  // Pressed while five days are shown, the key still leads back to the daily bars.
  await page.keyboard.press('F5')
  await waitForSeries(page, { timeframe: '1d' })

  await page.keyboard.press('F5')
  await page.locator('.intraday').focus()
  // No key is pressed after this. The change to an instrument without an intraday view has to
  // bring the chart back by itself, which the next wait checks.
  await page.evaluate(() =>
    workspaceState().setCurrentSymbol({ code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto' }),
  )
  await waitForSeries(page, { code: 'BTC/USDT', timeframe: '1d' })
  await page.keyboard.press('F5')
  await page.getByText('BTC/USDT has no intraday view').waitFor()
})

test('signed out, the intraday view offers the sign-in', async () => {
  const page = await openWorkbench('/', { account: undefined })
  await page.evaluate(() =>
    workspaceState().setCurrentSymbol({ code: '600519', name: '', market: 'SH', type: 'stock' }),
  )
  await page.keyboard.press('F5')
  await page.locator('.intraday').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('dialog').waitFor()
})

test('a replay is cut, stepped, played, taken to another timeframe and left', async () => {
  const page = await openShare()
  // The bar count of the uncut chart. The replay must show fewer bars than this.
  const live = await viewOf(page)
  const button = page.locator('[data-row="replay"]')
  await button.click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.locator('.chart-container').click({ position: { x: 400, y: 300 } })
  await page.locator('.replay-controls').waitFor()
  const { barCount } = await viewOf(page)
  expect(barCount).toBeLessThan(live.barCount)

  await page.keyboard.press('Shift+ArrowRight')
  // A step adds exactly one bar, while playing goes on during the poll and may have added several,
  // so the check after it asks for more than one.
  await expect.poll(async () => (await viewOf(page)).barCount).toBe(barCount + 1)
  await page.keyboard.press('Space')
  await expect.poll(async () => (await viewOf(page)).barCount).toBeGreaterThan(barCount + 1)
  // Paused before the date is read, or the replay could move on between the reading and the change
  // of timeframe.
  await page.getByRole('button', { name: 'Pause' }).click()
  const date = await page.locator('.replay-controls__date').innerText()
  await showTimeframe(page, '1w')
  await page.waitForFunction(() => workspaceState().replaySnapshot?.timeframe === '1w')
  // Dates written year first sort as text in the order of time: '2026-03-02' comes before
  // '2026-03-04'. A later date in weekly bars would mean that the change of timeframe had shown
  // some of the future.
  expect((await page.locator('.replay-controls__date').innerText()) <= date).toBe(true)

  expect(await button.getAttribute('aria-pressed')).toBe('true')
  await button.click()
  await page.locator('.replay-bar').waitFor({ state: 'detached' })
})
