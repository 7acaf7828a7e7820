import { VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { paintReadyPaths } from './bareShapes.testing.ts'
import { openBenchSeries } from './openBenchSeries.testing.ts'
import { readyPathsOf } from './readyPaths.testing.ts'

const BUILT_TYPES = ['heikinashi', 'renko', 'range', 'line_break', 'kagi', 'point_figure'] as const

/** A thousand bars on a real screen are hairlines; the wide ones have bodies, frames, ticks and dots. */
const CANDLE_WIDTHS = [1, 7]

for (const candleWidth of CANDLE_WIDTHS) {
  for (const type of CHART_TYPES) {
    const series = openBenchSeries(type, { candleWidth, visibleCount: VISIBLE_BARS })
    series.draw()
    const paths = readyPathsOf(type, series)
    await compareSpeed({
      name: `${type}, ${VISIBLE_BARS} of 100000 bars, ${candleWidth} px wide`,
      goal: 1.5,
      subject: series.draw,
      baseline() {
        series.clear()
        paintReadyPaths(series.ctx, paths)
      },
    })
  }
}

for (const type of BUILT_TYPES) {
  // Few bars in view, so that the short series too has elements enough to fill the plot.
  const long = openBenchSeries(type, { candleWidth: 30, visibleCount: 50 })
  const short = openBenchSeries(type, { candleWidth: 30, visibleCount: 50, count: 1000 })
  for (const work of ['tick', 'pan'] as const)
    await compareSpeed({
      name: `${type}, a ${work}, 100000 bars against 1000`,
      goal: 1.2,
      subject: long[work],
      baseline: short[work],
    })
}
