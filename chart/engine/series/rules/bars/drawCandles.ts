/*
 * Draws the bars in view as candles. Prices are first placed on the screen, then sortCandles fills
 * the shared buffers by colour group, and the painter works through those lists. A bar whose body
 * has its own colour leaves just its wick in the group, and its body waits in bodiesByColor. Wicks
 * are painted before the separate bodies, so that the bodies cover them.
 */
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { groupIndexOf, GROUPS, type BarGroup } from './barGroups.ts'

/** A script's colour takes the body or the doji's stroke; the wick keeps telling direction and limit. */
export function drawCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  const painter = new BarPainter(ctx, metrics, screen)
  const { bodyDev, wickDev } = barDeviceWidths(metrics, viewport.getCandleWidth())
  // Where body and wick have the same width and colour, one stroke shows the whole candle and the
  // group needs no body pass.
  const isOneStroke = (group: BarGroup) => bodyDev === wickDev && style[group.body] === style[group.wick]
  sortCandles(context, bars)

  for (const group of GROUPS) {
    const { positions, recolored } = buffers.groups[group.index]
    if (isOneStroke(group)) painter.strokeThinCandles(positions, style[group.wick], wickDev)
    else painter.strokeWicks(positions, style[group.wick], wickDev)
    // These wicks keep the group's colour even in a one-stroke group, since their bodies are
    // filled from bodiesByColor at the end.
    painter.strokeWicks(recolored, style[group.wick], wickDev)
  }
  for (const group of GROUPS) {
    if (!isOneStroke(group)) painter.fillBodies(buffers.groups[group.index].positions, style[group.body], bodyDev)
  }
  for (const [color, positions] of buffers.bodiesByColor) painter.fillBodies(positions, color, bodyDev)
}

function sortCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { style, buffers, scriptBarcolors, dsSortedIndices: kept } = context
  const { first, open, close, prevClose, limitFlag } = bars
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    // k counts from the first bar in view, while script colours count from the start of the
    // series. With kept positions 0, 4, 9 and first = 100, n = 1 gives k = 4 and the colour at
    // 104.
    const k = kept ? kept[n]! : n
    const index = groupIndexOf(open[k]!, close[k]!, prevClose[k]!, limitFlag[k]!)
    const { positions, recolored } = buffers.groups[index]
    // A doji is a stroke, not a body, and so has the colour of its wick.
    const ownColor = scriptBarcolors?.[first + k] || (open[k] === close[k] ? style[GROUPS[index].wick] : undefined)
    if (ownColor) {
      recolored.add(k)
      buffers.bodiesOf(ownColor).add(k)
    } else positions.add(k)
  }
}
