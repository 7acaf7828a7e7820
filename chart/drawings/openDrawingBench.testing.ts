/*
 * Sets up a chart of the bench's size in the page, joins a drawing manager to its context and
 * loads the bars as a 1m series. The clock is returned with them, since the bench has to move it
 * by hand.
 */
import { ChartController } from '#chart/engine/ChartController.ts'
import { ManualClock } from '#chart/engine/context/ManualClock.testing.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { DrawingManager } from './manager/DrawingManager.ts'
import { memorySettings } from './style/memorySettings.testing.ts'

/** A chart with a drawing manager for a bench, which draws its frames when the bench says so. */
export function openDrawingBench(bars: Candle[]) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `position: fixed; top: 0; left: 0; width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const clock = new ManualClock()
  const chart = new ChartController({ container, clock, theme: CLASSIC_DARK_THEME })
  const context = chart.getContext()
  const manager = new DrawingManager(context, memorySettings())
  // The manager joins before the bars are set, so it is already there when the first frame with
  // bars is drawn.
  context.adoptPart('drawingManager', manager)
  chart.setTimeframe('1m')
  chart.setCandles(bars)
  return { chart, context, manager, clock }
}
