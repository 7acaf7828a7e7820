import type { Column } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export interface BarPoint {
  index: number
  price: number
}

/** `value` is the line's price at bar 0, and `slope` its rise for each bar. */
export interface Line {
  value: number
  slope: number
}

interface FittedLine extends Line {
  /** The largest distance of a point from the line. */
  residual: number
}

export function valueAt({ value, slope }: Line, index: number): number {
  return value + slope * index
}

export function horizontal(value: number): Line {
  return { value, slope: 0 }
}

/** The least-squares line through one point or more. */
export function fitLine(points: readonly BarPoint[]): FittedLine {
  const mean = (of: (point: BarPoint) => number) => points.reduce((sum, point) => sum + of(point), 0) / points.length
  const meanIndex = mean(({ index }) => index)
  const meanPrice = mean(({ price }) => price)
  const variance = mean(({ index }) => (index - meanIndex) ** 2)
  const slope = variance > 0 ? mean(({ index, price }) => (index - meanIndex) * (price - meanPrice)) / variance : 0
  const line = { value: meanPrice - slope * meanIndex, slope }
  return { ...line, residual: Math.max(...points.map(({ index, price }) => Math.abs(price - valueAt(line, index)))) }
}

export function fitColumn(prices: Column, first: number, last: number): FittedLine {
  return fitLine(Array.from(prices.subarray(first, last + 1), (price, i) => ({ index: first + i, price })))
}

/** Tells whether the closes between two points stay within `tolerance` of the straight line that joins them. */
export function isStraight(close: Column, from: BarPoint, to: BarPoint, tolerance: number): boolean {
  const slope = (to.price - from.price) / (to.index - from.index)
  for (let i = from.index + 1; i < to.index; i++) {
    if (!(Math.abs(close[i]! - from.price - slope * (i - from.index)) <= tolerance)) return false
  }
  return true
}

/** The largest move of the closes between two points against the direction from one to the other. */
export function deepestPullback(close: Column, from: BarPoint, to: BarPoint): number {
  const sign = Math.sign(to.price - from.price)
  let furthest = -Infinity
  let deepest = 0
  for (let i = from.index; i <= to.index; i++) {
    furthest = Math.max(furthest, sign * close[i]!)
    deepest = Math.max(deepest, furthest - sign * close[i]!)
  }
  return deepest
}

/** The longer of two durations over the shorter. */
export function imbalance(a: number, b: number): number {
  return Math.max(a, b) / Math.min(a, b)
}

export function unit(value: number): number {
  return clamp(value, 0, 1)
}

export function isBetween(value: number, min: number, max: number): boolean {
  return value >= min && value <= max
}
