import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { GROUPS } from './barGroups.ts'
import { sortByGroup } from './sortBars.ts'

/** A line from high to low, with the open as a tick to its left and the close as one to its right. */
export function drawOhlcBars(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const { deviceWidth } = metrics.lineWidth(1)
  // In whole device pixels, so that both ticks are equally long.
  const reach = Math.floor((viewport.getCandleWidth() * metrics.scaleX - deviceWidth) / 2)
  // Without room for ticks the line is a body, so that a bar that never moved still shows.
  const prices = reach < 1 ? { open: low, close: high } : { open: bars.open, high, low, close: bars.close }
  const painter = new BarPainter(ctx, metrics, buffers.screen.place(viewport, bars, prices))
  sortByGroup(context, bars)

  for (const { index, wick } of GROUPS) {
    const { positions } = buffers.groups[index]
    if (reach < 1) painter.fillBodies(positions, style[wick], deviceWidth)
    else {
      painter.strokeWicks(positions, style[wick], deviceWidth)
      painter.strokeTicks(positions, style[wick], deviceWidth, reach)
    }
  }
}
