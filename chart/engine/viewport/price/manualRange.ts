import { PRICE_OPTIONS } from '#chart/engine/viewport/options.ts'
import { plotHeight } from '#chart/engine/viewport/projection.ts'
import type { PriceRange, ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { computeAutoRange, halfSpan, isLogRange, toPrices, toScaleUnits, withHalfSpan } from './autoRange.ts'
import { shownRange, showRange } from './recalcPriceRange.ts'

const { maxZoomPx, zoomFactorPerPx, minHalfSpan, minLogHalfSpan, maxLogHalfSpan, logPriceBound } = PRICE_OPTIONS

/**
 * Currency pairs and cheap coins move less than the fixed minimum span, so the minimum is at most this share of their
 * automatic span.
 */
const MIN_SHARE_OF_AUTO_SPAN = 0.1

export function zoomPriceRange(state: ViewportState, dyPx: number): void {
  const factor = zoomFactorPerPx ** clamp(state.invertScale ? -dyPx : dyPx, -maxZoomPx, maxZoomPx)
  state.centerLockWhilePanning = false
  changeByHand(state, (range, isLog) => {
    const half = halfSpan(range)
    // A log range set by hand may have been carried to bars below zero, which have no logarithm.
    const autoHalf = halfSpan(toScaleUnits(computeAutoRange(state), isLog)) || Infinity
    const least = Math.min(isLog ? minLogHalfSpan : minHalfSpan, autoHalf * MIN_SHARE_OF_AUTO_SPAN, half)
    return withHalfSpan(range, clamp(half * factor, least, isLog ? maxLogHalfSpan : Infinity))
  })
}

export function panPriceRange(state: ViewportState, dyPx: number): void {
  const height = plotHeight(state.config)
  const share = height > 0 ? (state.invertScale ? -dyPx : dyPx) / height : 0
  changeByHand(state, ({ min, max }, isLog) => {
    const wanted = share * (max - min)
    const move = isLog ? clamp(wanted, -logPriceBound - min, logPriceBound - max) : wanted
    return { min: min + move, max: max + move }
  })
}

/** Applies a manual change to the price range. `change` works in the scale's units: logarithms or prices. */
function changeByHand(state: ViewportState, change: (range: PriceRange, isLog: boolean) => PriceRange): void {
  const shown = shownRange(state)
  const isLog = isLogRange(shown, state.scaleType)
  state.replayClipView = null
  state.yAxisMode = 'manual'
  showRange(state, toPrices(change(toScaleUnits(shown, isLog), isLog), isLog))
}
