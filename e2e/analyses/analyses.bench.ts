// What a tick costs the page's thread in the built product, with divergences and resonance marks on the chart.
import { setTimeout as wait } from 'node:timers/promises'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { exposeCharts, waitForCharts } from '#e2e/workbench/grid.ts'
import { reportFigure } from '#tools/testing/compareSpeed.ts'

/**
 * Loading and first calculations fall into this time, which is not measured.
 */
const WARM_UP_MS = 8000
const DURATION_MS = 20_000

const product = await openBenchProduct()
try {
  // Side by side, both pages get the same ticks.
  const [analysed, plain] = await Promise.all([
    busySecondsWith(['DIVERGENCE_PANEL', 'RESONANCE']),
    busySecondsWith(['MA', 'MACD', 'RSI']),
  ])
  const name = 'ticks with divergences and resonance marks, against the same indicators on the chart'
  // The value is a ratio of busy seconds: 6 s against 4 s would be reported as 1.5×, within the
  // goal of 2.
  reportFigure({ name, value: analysed / plain, goal: 2, unit: '×' })
} finally {
  await product.close()
}

async function busySecondsWith(types: string[]): Promise<number> {
  const storageState = await product.signIn()
  // Set before the page loads, since the switch below is found by its English text.
  storageState.origins[0]!.localStorage.push({ name: 'ks_locale_preference', value: JSON.stringify({ locale: 'en' }) })
  const context = await product.browser.newContext({ storageState })
  const page = await context.newPage()
  // An init script only runs in documents opened after it was added, so this has to come before
  // goto.
  await page.addInitScript(exposeCharts)
  await page.goto(`${product.origin}/?symbol=ETH/USDT`)
  await waitForCharts(page, ['ETH/USDT'])
  const entries = types.map((type) => createIndicatorInstance(type))
  await page.evaluate((all) => all.forEach((entry) => workspaceState().addIndicator(entry)), entries)
  if (types.includes('RESONANCE')) {
    // Adding the entry is not enough for the marks: their switch is in the settings. The text and
    // the label to click share a parent, hence the step up.
    await page.evaluate(() => hostedChart.controller.getContext().host.onOpenAnalysisSettings?.('RESONANCE' as never))
    await page.getByText('Markers at the bars').locator('..').locator('label').click()
    await page.keyboard.press('Escape')
  }

  const session = await context.newCDPSession(page)
  // Thread ticks count the time the thread really ran, so two pages competing for the processor do
  // not charge each other's waiting.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busySeconds = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value
  await wait(WARM_UP_MS)
  const before = await busySeconds()
  await wait(DURATION_MS)
  // TaskDuration is a running total in seconds, so only the difference of two readings belongs to
  // the measured time.
  return (await busySeconds()) - before
}
