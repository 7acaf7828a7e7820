// What scores and detectors read out of a series.
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { findPivots, isPivotAt } from '#packages/core/indicators/series/spans.ts'

/** By this share of a price, sums that should be equal differ through rounding. */
const ROUNDING = 1e-12

/** Bars on each side of a pivot, the widest first. */
const PIVOT_SCALES = [5, 3, 2]

/** The latest entry that is not empty; NaN when there is none. */
export function lastValue(series: Column): number {
  for (let i = series.length - 1; i >= 0; i--) if (!Number.isNaN(series[i])) return series[i]!
  return NaN
}

/** `left` less `right`, and exactly 0 where only rounding tells them apart. */
export function difference(left: number, right: number, price = right): number {
  const distance = left - right
  return Math.abs(distance) <= ROUNDING * Math.abs(price) ? 0 : distance
}

/** The local maxima from `first` on, with `halfWindow` bars on each side. */
export function findPeaks(values: Column, halfWindow: number, first = 0): number[] {
  return findPivots(values, 1, halfWindow, first)
}

export function findTroughs(values: Column, halfWindow: number, first = 0): number[] {
  return findPivots(values, -1, halfWindow, first)
}

/**
 * A formation is made of large swings, and its last one may have ended only just now. So a peak must stand out among five
 * bars on each side, or among as many as there are yet after it, but among two at least.
 */
export function findMultiScalePeaks(values: Column, first = 0): number[] {
  return findMultiScalePivots(values, 1, first)
}

export function findMultiScaleTroughs(values: Column, first = 0): number[] {
  return findMultiScalePivots(values, -1, first)
}

function findMultiScalePivots(values: Column, sign: number, first: number): number[] {
  const pivots: number[] = []
  for (let i = first; i < values.length; i++) {
    const room = Math.min(i, values.length - 1 - i)
    const halfWindow = PIVOT_SCALES.find((scale) => scale <= room)
    if (halfWindow && isPivotAt(values, i, sign, halfWindow, halfWindow)) pivots.push(i)
  }
  return pivots
}

/** The rise for each bar of the least-squares line through the values. */
export function seriesSlope(values: Column): number {
  const middle = (values.length - 1) / 2
  let moment = 0
  let spread = 0
  for (let i = 0; i < values.length; i++) {
    // Taken from the first value, so that equal ones have no slope at all.
    moment += (i - middle) * (values[i]! - values[0]!)
    spread += (i - middle) ** 2
  }
  return spread === 0 ? 0 : moment / spread
}

/** Like `seriesSlope`, through the values at the given bars alone. */
export function pointsSlope(indices: readonly number[], values: Column): number {
  let middle = 0
  for (const index of indices) middle += index / indices.length
  let moment = 0
  let spread = 0
  for (const index of indices) {
    moment += (index - middle) * (values[index]! - values[indices[0]!]!)
    spread += (index - middle) ** 2
  }
  return spread === 0 ? 0 : moment / spread
}
