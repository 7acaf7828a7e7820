import { barDeviceWidths, snapBodyRect } from '#chart/engine/series/primitives/barGeometry.ts'
import { fillRectBatch } from '#chart/engine/series/primitives/batches.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import { groupOf, paintGroups } from './barGroups.ts'

/** A script's colour takes the body or the doji's stroke; the wick keeps telling direction and limit. */
export function drawCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers, scriptBarcolors, dsSortedIndices: kept } = context
  const { first, open, close } = bars
  const { high, low } = downsampleExtremes(bars, kept) ?? bars
  const { bodyDev, wickDev } = barDeviceWidths(metrics, viewport.getCandleWidth())
  const body = { x: 0, y: 0, width: 0, height: 0 }

  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    const group = groupOf(bars, k)
    const shapes = buffers[group.name]
    const x = viewport.indexToX(first + k)
    const highY = viewport.priceToY(high[k]!)
    const lowY = viewport.priceToY(low[k]!)
    const openY = viewport.priceToY(open[k]!)
    const closeY = viewport.priceToY(close[k]!)
    snapBodyRect(metrics, x, Math.min(openY, closeY), Math.abs(closeY - openY), bodyDev, body)
    // A doji is a stroke, not a body, and so has the colour of its wick.
    const ownColor = scriptBarcolors?.[first + k] || (open[k] === close[k] ? style[group.wick] : undefined)
    if (bodyDev === wickDev && !ownColor && style[group.body] === style[group.wick]) {
      // The thinnest candle is one stroke, which takes a third of the time of a stroke and a rectangle.
      shapes.wicks.addWick(x, Math.min(highY, lowY, body.y), Math.max(highY, lowY, body.y + body.height))
      continue
    }
    shapes.wicks.addWick(x, highY, lowY)
    const list = ownColor ? buffers.rectsOf(ownColor) : shapes.bodies
    list.addRect(body)
  }

  paintGroups(context, wickDev)
  for (const [color, rects] of buffers.byColor) fillRectBatch(ctx, rects, color)
}
