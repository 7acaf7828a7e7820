/*
 * Measures two costs of the candle chart on generated bars. The first comparison sets a pan step
 * with the candle renderer against a bare loop over the same candles, at two history lengths. The
 * second sets a live tick with its whole frame on a long history against the same on a short one,
 * so that work which grows with the number of bars shows up.
 */
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { bareCandleLoop, BENCH_SIZE, VISIBLE_BARS } from './bareCandleLoop.testing.ts'

function openChart(count: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME })
  chart.setSymbol('600519.SH', '贵州茅台', 'SH')
  chart.setTimeframe('1m')
  chart.setCandles(generateBars({ count }))
  const viewport = chart.getViewport()
  viewport.setRightEdgeWithCandleWidth(count - 2 * VISIBLE_BARS, 1)

  let steps = 0
  // A hundred steps one way and a hundred back keep the window within 200 px of where it began,
  // however many steps are run.
  const pan = () => viewport.pan(steps++ % 200 < 100 ? 2 : -2)
  const tick = () => {
    const last = viewport.getAllCandles().last!
    // The close jumps between the bar's own high and low, so ticks keep changing the price without
    // widening the bar.
    chart.updateLatestCandles([{ ...last, close: steps++ % 2 ? last.high : last.low }])
  }
  return { chart, context: chart.getContext(), pan, tick }
}

for (const count of [100_000, 500_000]) {
  const { chart, context, pan } = openChart(count)
  const baseline = bareCandleLoop(context.viewport.getAllCandles())
  const loaded = `${context.viewport.getVisibleCandleCount()} of ${count} bars`
  await compareSpeed({
    name: `a pan step, the candles, ${loaded}`,
    goal: 1.5,
    baseline,
    subject() {
      pan()
      context.ctx.clearRect(0, 0, BENCH_SIZE.width, BENCH_SIZE.height)
      context.renderers.candlestickRenderer.render()
    },
  })
  chart.destroy()
}

const [long, short] = [500_000, 5000].map((count) => {
  const opened = openChart(count)
  // The chart opens away from its end, and the ticked bar has to be in view for the frame to draw
  // it.
  opened.context.viewport.scrollToLatest()
  return () => {
    opened.tick()
    opened.context.renderPipeline.renderSync()
  }
})
await compareSpeed({
  name: 'a live tick and its frame, 500000 bars against 5000',
  goal: 1.2,
  subject: long!,
  baseline: short!,
})
