import type { TrackedContext } from '#chart/engine/context/PassContext.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { currentPrice } from '#chart/engine/price-line/currentPrice.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** A margin in CSS px that covers the joins of a line and the dot at its end. */
const STROKE_MARGIN_PX = 6

/**
 * The margin in CSS px above and below the price line. It covers the badge, the countdown and the labels that they
 * hide.
 */
const BAND_MARGIN_PX = { desktop: 64, phone: 54 }
const BAND_LEFT_OVERHANG_PX = 2

/** Marks all that the last bar can touch: from the bar before it, where lines set out, through the panels and the price axis. */
export function markLiveBarDirty({ viewport, dirtyTracker, mobile }: TrackedContext): void {
  const { width, height } = viewport.getConfig()
  const x = liveBarLeftEdge(viewport)
  dirtyTracker.markDirty({ x, y: 0, width: width - x, height: height - timeAxisHeight(mobile) })
}

export function liveBarLeftEdge(viewport: TrackedContext['viewport']): number {
  return viewport.indexToX(viewport.getAllCandles().length - 2) - STROKE_MARGIN_PX
}

/** Returns the live price; NaN without bars or a quote. */
export function shownPrice({ latestQuotePrice, viewport }: TrackedContext): number {
  return latestQuotePrice ?? viewport.getAllCandles().close.at(-1) ?? NaN
}

/** Marks the band across the chart in which the price line stood and now stands. */
export function markLatestQuotePriceDirty(context: TrackedContext, previousPrice: number): void {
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
  // A badge at the top of the plot reaches into the padding above it.
  const top = Math.max(0, Math.min(...levels) - margin)
  const bottom = Math.min(plotBottom, Math.max(...levels) + margin)
  dirtyTracker.markDirty({
    x,
    y: top,
    width: Math.max(1, width - x),
    height: Math.max(1, bottom - top),
  })
}
