/*
 * Computes the automatic price range from the visible extremes, and supplies the unit conversions
 * that manual changes share. The extremes are padded, stretched and given room for the legend in
 * scale units, then turned back into prices, so one arithmetic serves both log and linear scales.
 */
import { PRICE_OPTIONS } from '#chart/engine/viewport/options.ts'
import { plotHeight } from '#chart/engine/viewport/projection.ts'
import type { PriceRange, ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { computeVisiblePriceExtremes } from './computeVisiblePriceExtremes.ts'

/**
 * Both ends must be positive to have a logarithm; otherwise even a log scale is handled in plain
 * prices.
 */
export function isLogRange(range: PriceRange, scaleType: ScaleType): boolean {
  return scaleType === 'log' && range.min > 0 && range.max > 0
}

/** Returns the range in the units that are evenly spaced on the screen: logarithms or prices. */
export function toScaleUnits(range: PriceRange, isLog: boolean): PriceRange {
  return isLog ? { min: Math.log(range.min), max: Math.log(range.max) } : range
}

export function toPrices(range: PriceRange, isLog: boolean): PriceRange {
  return isLog ? { min: Math.exp(range.min), max: Math.exp(range.max) } : range
}

export function halfSpan({ min, max }: PriceRange): number {
  return (max - min) / 2
}

export function withHalfSpan({ min, max }: PriceRange, half: number): PriceRange {
  const middle = (min + max) / 2
  return { min: middle - half, max: middle + half }
}

/** Returns the range that fits what is visible. */
export function computeAutoRange(state: ViewportState): PriceRange {
  const extremes = computeVisiblePriceExtremes(state)
  const isLog = isLogRange(extremes, state.scaleType)
  const height = plotHeight(state.config)
  const padded = padPriceRange(toScaleUnits(extremes, isLog), isLog)
  const stretched = applyVerticalScale(padded, state.verticalScale)
  // The inset comes last, because padding or stretching after it would change the share of the
  // plot it takes.
  const inset = reserveTopInset(stretched, height > 0 ? state.autoScaleTopInset / height : 0, state.invertScale)
  return toPrices(inset, isLog)
}

function padPriceRange(range: PriceRange, isLog: boolean): PriceRange {
  const half = halfSpan(range)
  // The padding goes on both sides: 99 to 101 has a half span of 1, which becomes 1.16, giving
  // 98.84 to 101.16.
  if (half > 0) return withHalfSpan(range, half * (1 + 2 * PRICE_OPTIONS.paddingRatio))
  // In logarithms a fixed 0.01 is already about 1% of the price. A price of 0 falls back to 1, so
  // the span never collapses.
  const magnitude = isLog ? 1 : Math.abs(range.max) || 1
  return withHalfSpan(range, magnitude * PRICE_OPTIONS.flatPaddingRatio)
}

function applyVerticalScale(range: PriceRange, verticalScale: number): PriceRange {
  return withHalfSpan(range, halfSpan(range) / verticalScale)
}

function reserveTopInset({ min, max }: PriceRange, fraction: number, invertScale: boolean): PriceRange {
  const share = clamp(fraction, 0, PRICE_OPTIONS.maxTopInsetFraction)
  // The share is of the finished span: with 0.4, a span of 6 gains 4, and 4 of 10 is 40%.
  const room = ((max - min) * share) / (1 - share)
  return invertScale ? { min: min - room, max } : { min, max: max + room }
}
