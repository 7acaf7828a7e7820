import { PRICE_OPTIONS } from '#chart/engine/viewport/options.ts'
import { plotHeight } from '#chart/engine/viewport/projection.ts'
import type { PriceRange, ReplayClipView, ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import { computeAutoRange, halfSpan, isLogRange, toPrices, toScaleUnits } from './autoRange.ts'

export function shownRange({ minPrice, maxPrice }: ViewportState): PriceRange {
  return { min: minPrice, max: maxPrice }
}

export function showRange(state: ViewportState, { min, max }: PriceRange): void {
  state.minPrice = min
  state.maxPrice = max
}

/** Brings the price range up to date with the window, by the rule of the y-axis mode. */
export function recalcPriceRange(state: ViewportState): void {
  if (state.candles.length === 0) return
  const frozen = state.replayClipView
  if (frozen && isStillShown(frozen, state)) return showRange(state, frozenRange(frozen, state))
  state.replayClipView = null
  if (keepsItsRange(state)) return
  const auto = computeAutoRange(state)
  showRange(state, state.yAxisMode === 'tracking' ? trackedRange(state, auto) : auto)
}

/**
 * Switches from the automatic range to tracking. During a zoom gesture a tracked range only eases towards its target.
 */
export function startTracking(state: ViewportState): void {
  state.replayClipView = null
  if (keepsItsRange(state)) return
  const auto = computeAutoRange(state)
  const eases = state.smoothZoomPrice && state.yAxisMode === 'tracking'
  showRange(state, eases ? easeVisiblePriceRange(shownRange(state), auto, PRICE_OPTIONS.zoomGestureEase) : auto)
  state.yAxisMode = 'tracking'
}

/**
 * Whether the range must stay as it is: the user has set it, or the window lies past the replay clip and has nothing
 * to fit.
 */
function keepsItsRange(state: ViewportState): boolean {
  const isPastClip = state.clipIndex >= 0 && state.startIndex > state.clipIndex
  return (state.yAxisMode === 'manual' || isPastClip) && state.maxPrice > state.minPrice
}

function trackedRange(state: ViewportState, auto: PriceRange): PriceRange {
  const held = { min: Math.min(state.minPrice, auto.min), max: Math.max(state.maxPrice, auto.max) }
  const narrows = halfSpan(held) > PRICE_OPTIONS.trackingSlack * halfSpan(auto) && !state.inertia.isInertiaActive()
  return narrows ? easeVisiblePriceRange(held, auto, PRICE_OPTIONS.trackingEase) : held
}

function easeVisiblePriceRange(from: PriceRange, to: PriceRange, share: number): PriceRange {
  return { min: from.min + (to.min - from.min) * share, max: from.max + (to.max - from.max) * share }
}

function isStillShown(frozen: ReplayClipView, state: ViewportState): boolean {
  return frozen.start === state.startIndex && frozen.end === state.endIndex && frozen.candleWidth === state.candleWidth
}

/** Returns the range in which every price keeps its y, however the plot's top and bottom have moved. */
function frozenRange(frozen: ReplayClipView, { config, scaleType, invertScale }: ViewportState): PriceRange {
  const topPx = config.padding.top - frozen.top
  const bottomPx = topPx + plotHeight(config)
  if ((topPx === 0 && bottomPx === frozen.height) || bottomPx === topPx) return frozen
  const isLog = isLogRange(frozen, scaleType)
  const { min, max } = toScaleUnits(frozen, isLog)
  const perPx = (max - min) / Math.max(1, frozen.height)
  const range = invertScale
    ? { min: min + topPx * perPx, max: min + bottomPx * perPx }
    : { min: max - bottomPx * perPx, max: max - topPx * perPx }
  return toPrices(range, isLog)
}
