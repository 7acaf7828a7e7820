/*
 * Measures what a pan step costs on a chart mounted in the page. The first two comparisons set it
 * against a bare candle loop over the same bars, and the last sets a long chart against a short
 * one, to show whether the cost grows with the bars loaded. Each chart is warmed up before it is
 * timed.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { bareCandleLoop, BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

await startLocaleCatalogLoad()

/** Code that runs once a frame is compiled late, while the bare loop is at once. */
const WARM_UP_FRAMES = 2000

/** Grid, axes, candles, volume, price line and legend, one bar further each time. */
function openPanningChart(count: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME, showVolume: true })
  chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
  chart.setTimeframe('1m')
  chart.setCandles(generateBars({ count }))
  const { viewport, renderPipeline } = chart.getContext()
  viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  let steps = 0
  const panStep = () => {
    // Steps 0 to 49 pan by 2 and steps 50 to 99 by -2, so the offsets add up to 100 and return to
    // 0, however many steps are timed.
    viewport.pan(steps++ % 100 < 50 ? 2 : -2)
    renderPipeline.renderSync()
  }
  // 2000 frames are 20 whole cycles, so timing starts at the beginning of one.
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) panStep()
  return { panStep, bars: viewport.getAllCandles() }
}

/**
 * Kept in a variable because the last comparison uses the same chart again.
 */
const long = openPanningChart(100_000)
for (const { panStep, bars } of [long, openPanningChart(500_000)]) {
  await compareSpeed({
    name: `the whole frame of a pan step, ${VISIBLE_BARS} of ${bars.length} bars`,
    goal: 4,
    subject: panStep,
    baseline: bareCandleLoop(bars),
  })
}
await compareSpeed({
  name: 'a pan step, 100000 bars loaded against 1000',
  goal: 1.2,
  subject: long.panStep,
  baseline: openPanningChart(VISIBLE_BARS).panStep,
})
