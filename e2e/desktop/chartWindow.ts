// What journeys with a chart in a window of its own share.
import type { Page } from 'playwright'
import { inject, onTestFinished } from 'vitest'
import { pickTool, untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { signIn } from '#e2e/start/visitor.ts'
import { DesktopProcess, showInLanguage } from './DesktopProcess.ts'

export const DOCK = '[data-row="chart-window-dock"]'

/**
 * Starts the program against the services of the test run and returns once a newly registered
 * account is signed in and the chart has its bars.
 */
export async function openDesktop(workingFolder?: string) {
  const { productOrigin, dataOrigin } = inject('stage')
  const desktop = new DesktopProcess(
    { OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin },
    workingFolder,
  )
  // Registered before the start, so that the program and its folder are cleared away even if the
  // start fails.
  onTestFinished(() => desktop.close())
  const main = await desktop.start()
  // Must come before the language is set: that step reloads the window, and the script takes
  // effect on a load.
  await main.context().addInitScript(exposeChart)
  await showInLanguage(main, 'en')
  await signIn(main, await registerAccount())
  await waitForSeries(main)
  return { desktop, main }
}

/** A page that isn't in front draws nothing, and a journey would wait for its charts in vain. */
export async function useChartWindow(chart: Page): Promise<void> {
  await chart.bringToFront()
  await chart.locator('.chart-window-bar').waitFor()
  await waitForSeries(chart)
}

/**
 * Listens for the window before the click that opens it, and returns it in front with its bars
 * loaded.
 */
export async function popOut(main: Page): Promise<Page> {
  const opened = main.context().waitForEvent('page')
  await main.locator('[data-row="pop-out"]').click()
  const chart = await opened
  await useChartWindow(chart)
  return chart
}

export async function drawLine(page: Page, y: number): Promise<void> {
  const at = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  // Two clicks at the same height make a level line from 80 to 200, and `at` turns each point into
  // the arguments of a mouse click.
  for (const x of [80, 200]) await page.mouse.click(...at({ x, y }))
}
