/*
 * Draws each kept bar as one block from low to high, without a wick. The block's colour still
 * comes from the real open and close, because sorting reads the bars and not the placed prices.
 */
import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { sortByDirection } from './sortBars.ts'

const SLOT_SHARE = 0.4

export function drawHighLowBars(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const painter = new BarPainter(
    ctx,
    metrics,
    buffers.screen.place(viewport, bars, { open: bars.low, close: bars.high }),
  )
  // The width is at least 1, which takes effect in slots narrower than 2.5. A slot of 7 asks for
  // 2.8.
  const bodyDev = metrics.lineWidth(Math.max(1, viewport.getCandleWidth() * SLOT_SHARE)).deviceWidth
  sortByDirection(context, bars)
  painter.fillBodies(buffers.bullish.positions, style.bullishColor, bodyDev)
  painter.fillBodies(buffers.bearish.positions, style.bearishColor, bodyDev)
}
