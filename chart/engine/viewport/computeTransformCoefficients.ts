/*
 * Turns the window and price range of a viewport state into the scales and offsets that map prices
 * to y and bar indices to x.
 */
import { plotHeight, type TransformCoefficients } from './projection.ts'
import type { ViewportState } from './ViewportState.ts'
import { candleStep, windowOffsetPx } from './window/geometry.ts'

/** A log scale dragged down to zero or below shows this share of its top price at the bottom. */
const LOG_FLOOR_RATIO = 1e-4

export function computeTransformCoefficients(state: ViewportState): TransformCoefficients {
  const { config, minPrice, maxPrice, invertScale, candleWidth } = state
  const height = plotHeight(config)
  // A range without height still needs a span to divide by: 200 to 200 gets 1%, which is 2.
  const span = maxPrice > minPrice ? maxPrice - minPrice : Math.max(Math.abs(maxPrice) * 0.01, 0.01)
  const priceToYScale = -height / span
  const isLog = state.scaleType === 'log' && maxPrice > 0
  // A logarithm needs a positive bottom price, so a top of 100 with a minimum of -5 starts at
  // 0.01.
  const logMin = isLog ? Math.log(minPrice > 0 ? minPrice : logFloorPrice(maxPrice)) : 0
  const step = candleStep(candleWidth)
  return {
    config,
    minPrice,
    maxPrice,
    invertScale,
    priceToYScale,
    priceToYOffset: config.padding.top + height - priceToYScale * minPrice,
    logMin,
    logRange: isLog ? Math.log(maxPrice) - logMin : 0,
    indexToXStep: step,
    indexToXOffset: config.padding.left + windowOffsetPx(state) - state.startIndex * step + candleWidth / 2,
  }
}

function logFloorPrice(maxPrice: number): number {
  return maxPrice * LOG_FLOOR_RATIO
}
