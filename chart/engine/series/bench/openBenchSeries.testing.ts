/*
 * Opens a price series on generated bars and returns the actions that benches time. `draw` clears
 * and renders the current view, while `pan` and `tick` first change the viewport and then draw, so
 * their cost includes bringing the series up to date. Each series has a viewport and renderers of
 * its own.
 */
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CandlestickRenderer } from '#chart/engine/series/CandlestickRenderer.ts'
import { PointFigureRenderer } from '#chart/engine/series/point-figure/PointFigureRenderer.ts'
import { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'

const ctx = Object.assign(document.body.appendChild(document.createElement('canvas')), BENCH_SIZE).getContext('2d')!

export type BenchSeries = ReturnType<typeof openBenchSeries>

/** The price series alone, at its newest bar. All series share one canvas, which takes the width of the last. */
export function openBenchSeries(type: ChartType, { count = 100_000, candleWidth = 1, visibleCount = 1000 }) {
  const viewport = new ChartViewport({ window })
  viewport.setSize(BENCH_SIZE.width, BENCH_SIZE.height)
  viewport.setCandles(generateBars({ count }))
  viewport.setRightEdgeWithCandleWidth(count - 1, candleWidth)
  // What the chart area leaves free at the bench size is measured first. The canvas is then made
  // wide enough for these margins and `visibleCount` candles with their spacing.
  const margins = BENCH_SIZE.width - viewport.getChartWidth()
  const width = (ctx.canvas.width = Math.ceil(margins + visibleCount * (candleWidth + viewport.getCandleSpacing())))
  viewport.setSize(width, BENCH_SIZE.height)
  // The size has changed since the first call, so the newest bar is placed at the right edge
  // again.
  viewport.setRightEdgeWithCandleWidth(count - 1, candleWidth)
  const renderer = new CandlestickRenderer(ctx, viewport, CLASSIC_DARK_THEME)
  const pointFigure = new PointFigureRenderer(ctx, viewport, CLASSIC_DARK_THEME)

  const clear = () => ctx.clearRect(0, 0, width, BENCH_SIZE.height)
  const draw = () => {
    clear()
    if (type === 'point_figure') pointFigure.render()
    else renderer.render(type)
  }
  let steps = 0
  return {
    ctx,
    viewport,
    renderer,
    pointFigure,
    clear,
    draw,
    pan: () => {
      // A hundred calls pan by 2 and the next hundred by -2, so the amounts cancel out after 200
      // calls and a long run does not wander off through the series.
      viewport.pan(steps++ % 200 < 100 ? 2 : -2)
      draw()
    },
    tick: () => {
      const last = viewport.getAllCandles().last!
      // The close alternates between the bar's low and high, starting at the low. The extremes
      // themselves stay as they are.
      viewport.updateLastCandle({ ...last, close: steps++ % 2 ? last.high : last.low })
      draw()
    },
  }
}
