/*
 * Draws smoothed candles by replacing the frame's prices and then painting them like ordinary
 * ones. The order matters: prices are detached, thinned highs and lows are taken, smoothBars
 * overwrites them, and only then are they placed on the screen and sorted. Direction therefore
 * follows the smoothed open and close.
 */
import { heikinAshiClose } from '#chart/engine/series/heikin-ashi/HeikinAshiSeries.ts'
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { paintByDirection, sortByDirection } from './sortBars.ts'

export function drawHeikinAshi(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, buffers } = context
  // Has to precede smoothBars, which writes into these arrays and would otherwise change the
  // series itself.
  bars.detachPrices()
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  smoothBars(context, bars, high, low)
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  sortByDirection(context, bars)
  paintByDirection(context, new BarPainter(ctx, metrics, screen), barDeviceWidths(metrics, viewport.getCandleWidth()))
}

/** Writes the heikin-ashi prices over the frame's copy of the bars; NaN where there are none yet. */
function smoothBars({ caches }: SeriesDrawContext, bars: VisibleBars, high: Float64Array, low: Float64Array): void {
  const { first, length, open, close } = bars
  const { haOpen, haClose } = caches.heikinAshiValues()
  // From the eased live bar, or its body would jump while its wick glides.
  const lastClose = heikinAshiClose(bars, length - 1)
  // The last close was computed above while the bars still held their raw prices, which these two
  // writes replace.
  open.set(haOpen.subarray(first, first + length))
  close.set(haClose.subarray(first, first + length))
  if (lastClose > 0) close[length - 1] = lastClose

  for (let k = 0; k < length; k++) {
    // A missing, infinite or non-positive high gives way to the smoothed close. The range is then
    // widened to hold the body: high 12 and low 9 with open 8.5 and close 11 become 12 and 8.5.
    const ownHigh = high[k]! > 0 && high[k]! < Infinity ? high[k]! : close[k]!
    const ownLow = low[k]! > 0 && low[k]! <= ownHigh ? low[k]! : close[k]!
    high[k] = Math.max(ownHigh, open[k]!, close[k]!)
    low[k] = Math.min(ownLow, open[k]!, close[k]!)
  }
}
