/*
 * Gathers a wick and a body for each bar in view, sorted by rising and falling, and paints nothing
 * until the loop is done. Each colour then needs only two fills.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { BarBatch } from './BarBatch.ts'

const OPACITY = 0.55
/** A body's width as a share of the candle width. */
const BODY_SHARE = 0.85

/** Translucent candles over the real ones. */
export function renderHeikinAshi(pane: PricePane, { values, colors }: Overlay): void {
  // Narrow candles keep a body of at least 1 px: a candle width of 10 gives 8.5, and a width of 1
  // gives 1 instead of 0.85.
  const bodyWidth = Math.max(1, pane.viewport.getCandleWidth() * BODY_SHARE)
  const side = (color: string) => ({ color, wicks: new BarBatch(pane, 0), bodies: new BarBatch(pane, bodyWidth) })
  const rising = side(colors[0] || GREEN)
  const falling = side(colors[1] || RED)

  for (let i = pane.startIndex; i <= pane.endIndex; i++) {
    const open = valueAt(values.haOpen, i)
    const high = valueAt(values.haHigh, i)
    const low = valueAt(values.haLow, i)
    const close = valueAt(values.haClose, i)
    // One missing price makes the sum NaN, so the bar is left out entirely.
    if (Number.isNaN(open + high + low + close)) continue
    const { wicks, bodies } = close >= open ? rising : falling
    wicks.add(i, high, low)
    bodies.add(i, open, close)
  }
  // The alpha stays set on return; `IndicatorRenderer` restores the surface.
  pane.ctx.globalAlpha = OPACITY
  for (const { color, wicks, bodies } of [rising, falling]) {
    wicks.fill(color)
    bodies.fill(color)
  }
}
