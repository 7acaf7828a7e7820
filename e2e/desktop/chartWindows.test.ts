/*
 * Pops a chart out of the main desktop window and checks what passes between the two windows:
 * drawings, visible range, crosshair and chart settings. Each test opens its own desktop and works
 * on both pages, reading hostedChart and workspaceState inside them. What crosses from one window
 * to the other takes a moment, so it is polled. Where a window must not move, its range is
 * compared once with a value noted earlier.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { drawingsOf } from '#e2e/drawings/drawingJourney.ts'
import { openPicker } from '#e2e/indicators/indicatorJourney.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { DOCK, drawLine, openDesktop, popOut, useChartWindow } from './chartWindow.ts'

test('a chart has a window of its own, with live prices, and what is drawn there is on the main chart', async () => {
  const { main } = await openDesktop()
  const chart = await popOut(main)
  // It has neither a ledger nor a token for the community.
  await expect.poll(() => chart.locator('.watchlist [role="tab"]').allTextContents()).toEqual(['All'])
  await openPicker(chart)
  const categories = await chart.locator('.indicator-modal__category').allTextContents()
  expect(categories.join()).not.toContain('Community')
  await chart.keyboard.press('Escape')

  const priceOf = () => chart.locator('.watchlist-row', { hasText: 'Bitcoin' }).innerText()
  // The whole text of the row is compared, so a change in any of its figures counts as a live
  // price.
  const before = await priceOf()
  await expect.poll(priceOf).not.toBe(before)

  await drawLine(chart, 150)
  // The reload stands between the two lines: the first must outlive it, and the second is drawn
  // just before the window closes. The main chart then has 1 + 1 = 2.
  await chart.reload()
  await useChartWindow(chart)
  await expect.poll(() => drawingsOf(chart)).toHaveLength(1)
  await drawLine(chart, 200)
  // Listening starts before the click, or the window could be gone before anybody waits for it.
  const closed = chart.waitForEvent('close')
  await chart.locator(DOCK).click()
  await closed
  await main.bringToFront()
  await expect.poll(() => drawingsOf(main)).toHaveLength(2)
})

test('linked charts share range and crosshair between windows, and an opening window moves none', async () => {
  const { main } = await openDesktop()
  const endTimeOf = (page: Page) => page.evaluate(() => hostedChart.controller.getViewport().getRange().endTime)
  const scrollBack = async (page: Page, barsBack: number) => {
    await page.evaluate((bars) => {
      const { controller } = hostedChart
      // With 500 candles, 100 bars back is index 400 and 150 bars back is index 350. The tests use
      // different counts so that the end time tells which scroll a chart has followed.
      controller.scrollToIndex(controller.getViewport().getAllCandles().length - bars)
    }, barsBack)
    return endTimeOf(page)
  }
  // Without a pointer the answer is 'none' and not undefined, so the polls below can compare it
  // like a time.
  const crosshairOf = (page: Page) =>
    page.evaluate(() => hostedChart.controller.getContext().mousePosition?.time ?? 'none')
  // `waitForFunction` looks again at each frame, and a page that isn't in front has none.
  const isLinked = (page: Page) => page.evaluate(() => workspaceState().chartSyncEnabled)

  await chooseFromMenu(main, 'display', 'Link charts')
  const earlier = await scrollBack(main, 100)
  const chart = await popOut(main)
  expect(await endTimeOf(main)).toBe(earlier)

  // The link has to be known in the new window before it scrolls, or the scroll might stay there.
  await expect.poll(() => isLinked(chart)).toBe(true)
  const later = await scrollBack(chart, 150)
  // If both end times were equal, the next poll would pass on a main chart that never moved.
  expect(later).not.toBe(earlier)
  await expect.poll(() => endTimeOf(main)).toBe(later)
  await chart.locator('.chart-container').hover()
  // The chart follows the pointer in its next frame.
  await expect.poll(() => crosshairOf(chart)).not.toBe('none')
  await expect.poll(() => crosshairOf(main)).toBe(await crosshairOf(chart))
  // The bar lies outside the chart, so the crosshair must go from the main window too, though the
  // pointer was never there.
  await chart.locator('.chart-window-bar').hover()
  await expect.poll(() => crosshairOf(main)).toBe('none')

  await main.bringToFront()
  const back = await scrollBack(main, 120)
  await expect.poll(() => endTimeOf(chart)).toBe(back)
  await chooseFromMenu(main, 'display', 'Link charts')
  // The chart window must know of the unlinking before the main one scrolls. It then stays at 120
  // bars back while the main chart goes to 100.
  await expect.poll(() => isLinked(chart)).toBe(false)
  await scrollBack(main, 100)
  expect(await endTimeOf(chart)).toBe(back)
})

test('a chart window looks as the main one does at once, and has its volume for itself', async () => {
  const { main } = await openDesktop()
  const chart = await popOut(main)
  const lookOf = (page: Page) =>
    page.evaluate(() => {
      const { chartSettings, uiZoom } = workspaceState()
      return { type: chartSettings.chartType, hasVolume: chartSettings.showVolume, uiZoom }
    })
  const { hasVolume } = await lookOf(main)
  // The chart window gets the opposite volume first. The changes made in the main window
  // afterwards must bring over type and zoom without it: if the main one shows volume, the chart
  // window still ends without.
  await chart.evaluate((showVolume) => workspaceState().updateChartSettings({ showVolume }), !hasVolume)
  await main.evaluate(() => {
    workspaceState().updateChartSettings({ chartType: 'line' })
    workspaceState().setUiZoom(110)
  })
  await expect.poll(() => lookOf(chart)).toEqual({ type: 'line', hasVolume: !hasVolume, uiZoom: 110 })
  await chart.evaluate(() => workspaceState().updateChartSettings({ chartType: 'area' }))
  await expect.poll(() => lookOf(main)).toEqual({ type: 'area', hasVolume, uiZoom: 110 })
})
