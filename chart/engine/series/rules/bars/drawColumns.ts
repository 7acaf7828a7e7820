/*
 * Fills one column per kept bar, in two passes over the same bars, so that each direction costs a
 * single path and fill. It sorts while it draws and leaves the shared buffers alone.
 */
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'

/** From the close down to the plot's bottom, as wide as the slot and not snapped to pixels. */
export function drawColumns(context: SeriesDrawContext, bars: VisibleBars): void {
  fillColumns(context, bars, 'rising')
  fillColumns(context, bars, 'falling')
}

function fillColumns(context: SeriesDrawContext, bars: VisibleBars, direction: 'rising' | 'falling'): void {
  const { ctx, viewport, style, dsSortedIndices: kept } = context
  const { first, open, close } = bars
  const rises = direction === 'rising'
  const width = viewport.getCandleWidth()
  const bottom = mainPaneBottom(viewport.getConfig())
  ctx.beginPath()
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    if (close[k]! >= open[k]! !== rises) continue
    // A close above the plot is cut at its top edge, and one at or below the bottom adds nothing.
    // With bottom = 200, y = -30 gives a column 200 high, and y = 210 gives none.
    const top = Math.max(0, viewport.priceToY(close[k]!))
    if (top < bottom) ctx.rect(viewport.indexToX(first + k) - width / 2, top, width, bottom - top)
  }
  ctx.fillStyle = rises ? style.bullishFillColor : style.bearishFillColor
  ctx.fill()
}
