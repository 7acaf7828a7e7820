// Statistics of the `period` entries that end at each bar; empty unless all of them are present.
//
// Every `period`-th entry is a pivot, so each window holds exactly one. One sweep back from the pivot and one sweep on
// from it give both halves of all its windows. The cost does not depend on the period, and since nothing is ever
// subtracted from a sum, nothing drifts: zeros add up to 0, and a spike or an empty entry leaves no trace behind it.
// Values are taken relative to the pivot, which keeps the cents of a price of 100,000 and a flat window exactly flat.
import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'
import { addScaled, finiteColumn, startColumn } from './columns.ts'

interface RollingMoments {
  mean: Column
  /** The population standard deviation: the variance is divided by the period. */
  deviation: Column
  /** The newest value less the mean, with more digits than that subtraction would leave. */
  distance: Column
}

/** The least-squares line of each window, by its value in the window's middle and its rise for each bar. */
interface RollingLine {
  mean: Column
  slope: Column
}

export function rollingSum(values: Column, period: number): Column {
  const { length } = values
  const sums = startColumn(length, period - 1)
  for (let pivot = period - 1; pivot < length; pivot += period) {
    const end = Math.min(pivot + period, length)
    let sum = 0
    for (let back = 0; back < period; back++) {
      sum += values[pivot - back]!
      const i = pivot + period - 1 - back
      if (i < end) sums[i] = sum
    }
    sum = 0
    for (let i = pivot + 1; i < end; i++) {
      sum += values[i]!
      sums[i]! += sum
    }
  }
  return sums
}

/** The share of each window that is flagged 1, in percent. */
export function percentOfBars(flags: Column, period: number): Column {
  const shares = rollingSum(flags, period)
  for (let i = 0; i < shares.length; i++) shares[i] = (shares[i]! * 100) / period
  return shares
}

export function smaFullWindow(values: Column, period: number): Column {
  const { length } = values
  if (period < 1) return emptyColumn(length)
  const means = startColumn(length, period - 1)
  for (let pivot = period - 1; pivot < length; pivot += period) {
    const end = Math.min(pivot + period, length)
    const base = values[pivot]!
    let sum = 0
    for (let back = 0; back < period; back++) {
      sum += values[pivot - back]! - base
      const i = pivot + period - 1 - back
      if (i < end) means[i] = sum
    }
    sum = 0
    for (let i = pivot; i < end; i++) {
      sum += values[i]! - base
      means[i] = base + (means[i]! + sum) / period
    }
  }
  return means
}

export function smaFiniteWindow(values: Column, period: number): Column {
  return smaFullWindow(finiteColumn(values), Math.max(1, Math.floor(period)))
}

/** Until the window is full, the mean of all values so far. */
export function trailingMean(values: Column, period: number): Column {
  const means = smaFullWindow(values, period)
  const end = Math.min(period - 1, values.length)
  let sum = 0
  for (let i = 0; i < end; i++) {
    sum += values[i]! - values[0]!
    means[i] = values[0]! + sum / (i + 1)
  }
  return means
}

export function rollingMoments(values: Column, period: number): RollingMoments {
  const { length } = values
  const mean = startColumn(length, period - 1)
  const deviation = startColumn(length, period - 1)
  const distance = startColumn(length, period - 1)
  for (let pivot = period - 1; pivot < length; pivot += period) {
    const end = Math.min(pivot + period, length)
    const base = values[pivot]!
    let sum = 0
    let squares = 0
    for (let back = 0; back < period; back++) {
      const value = values[pivot - back]! - base
      sum += value
      squares += value * value
      const i = pivot + period - 1 - back
      if (i >= end) continue
      mean[i] = sum
      deviation[i] = squares
    }
    sum = squares = 0
    for (let i = pivot; i < end; i++) {
      const value = values[i]! - base
      sum += value
      squares += value * value
      const offset = (mean[i]! + sum) / period
      const variance = (deviation[i]! + squares) / period - offset * offset
      mean[i] = base + offset
      deviation[i] = variance < 0 ? 0 : realSpread(Math.sqrt(variance), base)
      distance[i] = value - offset
    }
  }
  return { mean, deviation, distance }
}

export function stdDevFullWindow(values: Column, period: number): Column {
  return rollingMoments(values, period).deviation
}

export function rollingLine(values: Column, period: number): RollingLine {
  const { length } = values
  const mean = startColumn(length, period - 1)
  const slope = startColumn(length, period - 1)
  // One point has no slope; dividing by infinity makes it 0.
  const spreadOfBars = (period * (period * period - 1)) / 12 || Infinity
  for (let pivot = period - 1; pivot < length; pivot += period) {
    const end = Math.min(pivot + period, length)
    const base = values[pivot]!
    let sum = 0
    let moment = 0
    for (let back = 0; back < period; back++) {
      const value = values[pivot - back]! - base
      sum += value
      moment -= back * value
      const i = pivot + period - 1 - back
      if (i >= end) continue
      mean[i] = sum
      slope[i] = moment
    }
    sum = moment = 0
    for (let i = pivot; i < end; i++) {
      const value = values[i]! - base
      sum += value
      moment += (i - pivot) * value
      const total = mean[i]! + sum
      const middle = i - pivot - (period - 1) / 2
      mean[i] = base + total / period
      slope[i] = (slope[i]! + moment - middle * total) / spreadOfBars
    }
  }
  return { mean, slope }
}

/** The least-squares line of each window at its newest bar. */
export function linregEndSeries(values: Column, period: number): Column {
  const { mean, slope } = rollingLine(values, period)
  return addScaled(mean, slope, (period - 1) / 2)
}

/** Weights 1 to `period`, oldest to newest. That mean lies on the least-squares line, two thirds along the window. */
export function weightedMeanSeries(values: Column, period: number): Column {
  const { mean, slope } = rollingLine(values, period)
  return addScaled(mean, slope, (period - 1) / 6)
}
