import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { currentPrice } from '#chart/engine/price-line/currentPrice.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** CSS px above and below the price line: room for its badge, the countdown and the labels that give way to them. */
const BAND_MARGIN_PX = { desktop: 64, phone: 54 }
const BAND_LEFT_OVERHANG_PX = 2

/** The live price; NaN without bars or a quote. */
export function shownPrice({ latestQuotePrice, viewport }: ChartContext): number {
  return latestQuotePrice ?? viewport.getAllCandles().close.at(-1) ?? NaN
}

/** Marks the band across the chart in which the price line stood and now stands. */
export function markLatestQuotePriceDirty(context: ChartContext, previousPrice: number): void {
  const { viewport, dirtyTracker } = context
  const { width, height, padding } = viewport.getConfig()
  const plotBottom = height - padding.bottom
  const levels = [currentPrice(context)?.price ?? NaN, previousPrice]
    .map((price) => clamp(viewport.priceToY(price), padding.top, plotBottom))
    .filter(Number.isFinite)
  if (viewport.getAllCandles().length === 0 || width <= 0 || height <= 0 || levels.length === 0) {
    return dirtyTracker.markFullDirty()
  }

  const margin = BAND_MARGIN_PX[context.mobile ? 'phone' : 'desktop']
  const x = Math.max(0, padding.left - BAND_LEFT_OVERHANG_PX)
  const top = Math.max(padding.top, Math.min(...levels) - margin)
  const bottom = Math.min(plotBottom, Math.max(...levels) + margin)
  dirtyTracker.markDirty({
    x,
    y: top,
    width: Math.max(1, width - x),
    height: Math.max(1, bottom - top),
    source: 'price_update',
  })
}
