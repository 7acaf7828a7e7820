/*
 * Ends windows or the whole app abruptly and checks that their contents are kept. The first test
 * kills the process once a drawing has reached the settings file, starts it again and compares the
 * chart window with what it showed before. The second changes settings and closes the chart window
 * in one go, then looks for the changes in the main window and after a restart. It runs a product
 * built with a probe, whose sharedSettings object is used inside the pages.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { drawingsOf } from '#e2e/drawings/drawingJourney.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import type {} from '#e2e/harness/settingsProbe.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { drawnPlots } from '#e2e/scripts/scriptJourney.ts'
import { untilOpen } from '#e2e/start/visitor.ts'
import { settingsFilePath } from '#src/main/settings/SettingsStore.ts'
import { drawLine, openDesktop, popOut, useChartWindow } from './chartWindow.ts'
import { isChartWindow } from './DesktopProcess.ts'

/**
 * The build runs once, when the module loads, and so is ready before a test asks for it.
 */
const probedFolder = buildProbedProduct('settingsProbe.ts')

/** What a window keeps beside its drawings. */
function look(page: Page) {
  return page.evaluate(() => {
    const { currentSymbol, timeframe, indicators } = workspaceState()
    // Indicators are reduced to their types, so the comparison doesn't depend on their ids or
    // parameters.
    return { symbol: currentSymbol!.code, timeframe, indicators: indicators.map(({ type }) => type) }
  })
}

test('after a sudden end the windows are back, and so is what was drawn', async () => {
  const { desktop, main } = await openDesktop()
  const chart = await popOut(main)
  // The function runs in the page, where the imports of the test don't exist. The indicator is
  // therefore made here and passed in as a serialised argument.
  await chart.evaluate((rsi) => {
    workspaceState().setTimeframe('4h')
    workspaceState().addIndicator(rsi)
  }, createIndicatorInstance('RSI'))
  const shown = await look(chart)
  await drawLine(chart, 150)
  const settings = () => readFileSync(settingsFilePath(join(desktop.folder, 'desktop')), 'utf8')
  // SIGKILL leaves the app no time to save on its way out, so the drawing must be in the file
  // before the kill.
  await expect.poll(settings).toContain('trendLine')
  await desktop.stop('SIGKILL')

  const again = await desktop.start()
  // An init script takes effect from the next load of a page, hence the reload.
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
  // At first all 12 settings count as unchanged. Without this check, the empty lists expected
  // below could also come from a probe that sees nothing.
  expect(await unchangedIn(main)).toHaveLength(12)
  await main.evaluate(() => sharedSettings.addScript('Own'))
  const chart = await popOut(main)
  await expect.poll(() => drawnPlots(chart)).toEqual(['Own'])
  const closed = chart.waitForEvent('close')
  // Changes and close follow each other in one call, so the test gives the window no time to pass
  // its settings on before it goes.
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
