// Window statistics that no running sum gives exactly. Their cost grows with the period.
import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'
import { CCI_SCALE, meanOf, varianceOf } from '#packages/core/indicators/windows.ts'
import { addScaled, startColumn } from './columns.ts'
import { rollingLine, rollingMoments } from './rolling.ts'

/** `weightAt` gets the position in the window, 0 for the oldest value. */
export function kernelMeanSeries(values: Column, period: number, weightAt: (position: number) => number): Column {
  if (period > values.length) return emptyColumn(values.length)
  const weights = Float64Array.from({ length: period }, (_, position) => weightAt(position))
  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0)
  const means = startColumn(values.length, period - 1)
  for (let i = period - 1; i < values.length; i++) {
    const base = values[i]!
    let sum = 0
    for (let position = 0; position < period; position++) {
      sum += weights[position]! * (values[i - period + 1 + position]! - base)
    }
    means[i] = base + sum / totalWeight
  }
  return means
}

/** The commodity channel index; empty where the window is flat. */
export function cciSeries(values: Column, period: number): Column {
  const { distance } = rollingMoments(values, period)
  const cci = emptyColumn(values.length)
  for (let i = period - 1; i < values.length; i++) {
    let sum = 0
    for (let j = i - period + 1; j <= i; j++) sum += Math.abs(values[j]! - values[i]! + distance[i]!)
    const meanDeviation = realSpread(sum / period, values[i]!)
    if (meanDeviation > 0) cci[i] = distance[i]! / (CCI_SCALE * meanDeviation)
  }
  return cci
}

/** The least-squares line at each window's newest bar, and the root of its squared residuals over `divisor`. */
export function regressionWithError(values: Column, period: number, divisor: number): { line: Column; error: Column } {
  const { mean, slope } = rollingLine(values, period)
  const line = addScaled(mean, slope, (period - 1) / 2)
  const error = startColumn(values.length, period - 1)
  for (let i = period - 1; i < values.length; i++) {
    let squares = 0
    for (let back = 0; back < period; back++) squares += (values[i - back]! - line[i]! + slope[i]! * back) ** 2
    error[i] = realSpread(Math.sqrt(squares / divisor), line[i]!)
  }
  return { line, error }
}

/** Like `rollingMoments`, but over the present values, however few. Only windows with a hole are scanned. */
export function presentMoments(values: Column, period: number): { count: Column; mean: Column; deviation: Column } {
  const { mean, deviation } = rollingMoments(values, period)
  const count = startColumn(values.length, period - 1).fill(period, period - 1)
  for (let i = period - 1; i < values.length; i++) {
    if (!Number.isNaN(mean[i])) continue
    const present: number[] = []
    for (let j = i - period + 1; j <= i; j++) if (!Number.isNaN(values[j])) present.push(values[j]!)
    count[i] = present.length
    mean[i] = meanOf(present)
    deviation[i] = Math.sqrt(varianceOf(present, true))
  }
  return { count, mean, deviation }
}

/** Population deviation of the `length` values that end at `index`, or of as many as there are. */
export function trailingStdDev(values: Column, index: number, length: number): number {
  const count = Math.min(length, index + 1)
  if (count < 2) return 0
  let sum = 0
  let squares = 0
  for (let i = index - count + 1; i <= index; i++) {
    const value = values[i]! - values[index]!
    sum += value
    squares += value * value
  }
  return Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2))
}
