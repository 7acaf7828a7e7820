// Opens the product so that a journey can ask the engine what its canvases show.
import type { Page } from 'playwright'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { openProduct, photograph, type PageOptions } from '#e2e/harness/openPage.ts'
import type { AppState } from '#state/workspace/AppState.ts'

declare global {
  /** In the page: the newest main chart, and the workspace's state. */
  var hostedChart: HostedChart
  var workspaceState: () => AppState
}

export async function openChart(path = '/', options: PageOptions = {}): Promise<Page> {
  const prepare = async (page: Page) => {
    await page.addInitScript(exposeChart)
    await options.prepare?.(page)
  }
  const page = await openProduct(path, { language: 'en', account: 'fresh', ...options, prepare })
  await waitForSeries(page)
  return page
}

/** An init script. */
export function exposeChart(): void {
  globalThis.onChartCreated = (chart, workspace) => {
    if (chart.chartIndex === 0) Object.assign(globalThis, { hostedChart: chart, workspaceState: workspace.getState })
  }
}

/** Waits until the engine has the service's bars, of the instrument and the timeframe if these are given. */
export async function waitForSeries(page: Page, series: { code?: string; timeframe?: string } = {}): Promise<void> {
  await page.waitForFunction(({ code, timeframe }) => {
    if (!globalThis.hostedChart || hostedChart.isDisposed) return false
    const { session, controller } = hostedChart
    const isNamed =
      session.symbol?.code === (code ?? session.symbol?.code) && session.timeframe === (timeframe ?? session.timeframe)
    const isDrawn = controller.getViewport().getAllCandles().length > 0 && !document.querySelector('.chart-freeze')
    return isNamed && isDrawn && session.freshness === 'fresh' && !session.loading
  }, series)
}

/**
 * Types on the chart, and opens the first candidate. Enter may come before there is any. A complete list closes after
 * three seconds, so nothing waits for it.
 */
export async function typeSymbol(page: Page, text: string, code: string): Promise<void> {
  await page.locator('.chart-container').focus()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
  await waitForSeries(page, { code })
}

export async function showTimeframe(page: Page, timeframe: string): Promise<void> {
  await page.evaluate((id) => workspaceState().setTimeframe(id), timeframe)
  await waitForSeries(page, { timeframe })
}

export function viewOf(page: Page) {
  return page.evaluate(() => {
    const { candles, end } = hostedChart.controller.getViewport().getVisibleRange()
    return { barCount: candles.length, rightEdgeTime: candles.time[end]!, lastClose: candles.close.at(-1) }
  })
}

/** Takes the picture once the worker has drawn all that the page has, under `npm run pictures` only. */
export async function photographChart(page: Page, name: string): Promise<void> {
  if (!process.env['KESTRUNE_PICTURES']) return
  await page.evaluate(async () => {
    await new Promise(requestAnimationFrame)
    await hostedChart.controller.getContext().workerBridge?.capture()
  })
  await photograph(page, `live-chart/${name}`)
}
