/*
 * Draws candles whose bullish group is outlined and whose other three groups are filled. Bars are
 * sorted by group without regard to script colours, so the recoloured lists stay unused here. Each
 * group is finished, wicks before bodies, before the next begins.
 */
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { BULLISH, GROUPS } from './barGroups.ts'
import { sortByGroup } from './sortBars.ts'

/** Rising bars are frames, whose wick stops at the body. Bars at a price limit stay filled. */
export function drawHollowCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  const painter = new BarPainter(ctx, metrics, screen)
  const { bodyDev, wickDev } = barDeviceWidths(metrics, viewport.getCandleWidth())
  sortByGroup(context, bars)

  for (const { index, wick, body } of GROUPS) {
    const { positions } = buffers.groups[index]
    const isHollow = index === BULLISH.index
    // The wick has to stop at the body only if the frame has an inside. With wickDev = 1, a body
    // of 3 leaves one pixel between its sides, while a body of 2 leaves none.
    if (isHollow && bodyDev > 2 * wickDev) painter.strokeWicksAroundBodies(positions, style[wick], wickDev)
    else painter.strokeWicks(positions, style[wick], wickDev)
    // The frame takes the direction's main colour, not the fill colour that the group names for
    // bodies.
    if (isHollow) painter.fillFrames(positions, style.bullishColor, bodyDev, wickDev)
    else painter.fillBodies(positions, style[body], bodyDev)
  }
}
