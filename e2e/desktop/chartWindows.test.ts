import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, onTestFinished, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { drawingsOf, pickTool, untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type {} from '#e2e/harness/settingsProbe.ts'
import { openPicker } from '#e2e/indicators/indicatorJourney.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { drawnPlots } from '#e2e/scripts/scriptJourney.ts'
import { signIn, untilOpen } from '#e2e/start/visitor.ts'
import { pressAll } from '#e2e/workbench/frameButtons.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { settingsFilePath } from '#src/main/settings/SettingsStore.ts'
import { DesktopProcess, isChartWindow, showInLanguage } from './DesktopProcess.ts'

const DOCK = '[data-row="chart-window-dock"]'
/** Without a display, no window can stay above others. */
const PIN = '[data-row="chart-window-pin"]'

const probedFolder = buildProbedProduct('settingsProbe.ts')

async function openDesktop(workingFolder?: string) {
  const { productOrigin, dataOrigin } = inject('stage')
  const desktop = new DesktopProcess(
    { OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin },
    workingFolder,
  )
  onTestFinished(() => desktop.close())
  const main = await desktop.start()
  await main.context().addInitScript(exposeChart)
  await showInLanguage(main, 'en')
  await signIn(main, await registerAccount())
  await waitForSeries(main)
  return { desktop, main }
}

/** A page that isn't in front draws nothing, and a journey would wait for its charts in vain. */
async function useChartWindow(chart: Page): Promise<void> {
  await chart.bringToFront()
  await chart.locator('.chart-window-bar').waitFor()
  await waitForSeries(chart)
}

async function popOut(main: Page): Promise<Page> {
  const opened = main.context().waitForEvent('page')
  await main.locator('[data-row="pop-out"]').click()
  const chart = await opened
  await useChartWindow(chart)
  return chart
}

/** What a window keeps beside its drawings. */
function look(page: Page) {
  return page.evaluate(() => {
    const { currentSymbol, timeframe, indicators } = workspaceState()
    return { symbol: currentSymbol!.code, timeframe, indicators: indicators.map(({ type }) => type) }
  })
}

async function drawLine(page: Page, y: number): Promise<void> {
  const at = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  for (const x of [80, 200]) await page.mouse.click(...at({ x, y }))
}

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
  const before = await priceOf()
  await expect.poll(priceOf).not.toBe(before)

  await drawLine(chart, 150)
  await chart.reload()
  await useChartWindow(chart)
  await expect.poll(() => drawingsOf(chart)).toHaveLength(1)
  await drawLine(chart, 200)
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
      controller.scrollToIndex(controller.getViewport().getAllCandles().length - bars)
    }, barsBack)
    return endTimeOf(page)
  }
  const crosshairOf = (page: Page) =>
    page.evaluate(() => hostedChart.controller.getContext().mousePosition?.time ?? 'none')

  await chooseFromMenu(main, 'display', 'Link charts')
  const earlier = await scrollBack(main, 100)
  const chart = await popOut(main)
  expect(await endTimeOf(main)).toBe(earlier)

  const later = await scrollBack(chart, 150)
  expect(later).not.toBe(earlier)
  await expect.poll(() => endTimeOf(main)).toBe(later)
  await chart.locator('.chart-container').hover()
  await expect.poll(() => crosshairOf(main)).toBe(await crosshairOf(chart))
  await chart.locator('.chart-window-bar').hover()
  await expect.poll(() => crosshairOf(main)).toBe('none')

  await main.bringToFront()
  const back = await scrollBack(main, 120)
  await expect.poll(() => endTimeOf(chart)).toBe(back)
  await chooseFromMenu(main, 'display', 'Link charts')
  // `waitForFunction` looks again at each frame, and this page isn't in front.
  await expect.poll(() => chart.evaluate(() => workspaceState().chartSyncEnabled)).toBe(false)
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
  await chart.evaluate((showVolume) => workspaceState().updateChartSettings({ showVolume }), !hasVolume)
  await main.evaluate(() => {
    workspaceState().updateChartSettings({ chartType: 'line' })
    workspaceState().setUiZoom(110)
  })
  await expect.poll(() => lookOf(chart)).toEqual({ type: 'line', hasVolume: !hasVolume, uiZoom: 110 })
  await chart.evaluate(() => workspaceState().updateChartSettings({ chartType: 'area' }))
  await expect.poll(() => lookOf(main)).toEqual({ type: 'area', hasVolume, uiZoom: 110 })
})

test('nothing is dead in a chart window', async () => {
  const { main } = await openDesktop()
  const chart = await popOut(main)
  await chart.setViewportSize({ width: 1200, height: 800 })
  const bars = ['.chart-window-bar', '.chart-window-watchlist .ks-panel-header']
  await pressAll(chart, bars, `${DOCK}, ${PIN}, .window-controls *`)
})

test('after a sudden end the windows are back, and so is what was drawn', async () => {
  const { desktop, main } = await openDesktop()
  const chart = await popOut(main)
  await chart.evaluate((rsi) => {
    workspaceState().setTimeframe('4h')
    workspaceState().addIndicator(rsi)
  }, createIndicatorInstance('RSI'))
  const shown = await look(chart)
  await drawLine(chart, 150)
  const settings = () => readFileSync(settingsFilePath(join(desktop.folder, 'desktop')), 'utf8')
  await expect.poll(settings).toContain('trendLine')
  await desktop.stop('SIGKILL')

  const again = await desktop.start()
  await again.context().addInitScript(exposeChart)
  await again.reload()
  await expect.poll(() => again.context().pages().filter(isChartWindow)).toHaveLength(1)
  const chartAgain = again.context().pages().find(isChartWindow)!
  // On a busy machine it may have opened before the script that exposes its chart was there.
  await chartAgain.reload()
  await useChartWindow(chartAgain)
  expect(await look(chartAgain)).toEqual(shown)
  await again.bringToFront()
  await waitForSeries(again)
  await expect.poll(() => drawingsOf(again)).toHaveLength(1)
})

test('what is saved in a chart window is there in the main one, and after a restart, though the window closes at once', async () => {
  const { desktop, main } = await openDesktop(probedFolder)
  const unchangedIn = (page: Page) => page.evaluate(() => sharedSettings.unchanged())
  expect(await unchangedIn(main)).toHaveLength(12)
  await main.evaluate(() => sharedSettings.addScript('Own'))
  const chart = await popOut(main)
  await expect.poll(() => drawnPlots(chart)).toEqual(['Own'])
  const closed = chart.waitForEvent('close')
  await chart.evaluate(() => {
    sharedSettings.changeAll()
    window.close()
  })
  await closed
  await main.bringToFront()
  // Nobody needs to come back to the main window for that.
  await expect.poll(() => unchangedIn(main)).toEqual([])
  await desktop.stop()

  const again = await desktop.start()
  await untilOpen(again)
  await expect.poll(() => unchangedIn(again)).toEqual([])
})
