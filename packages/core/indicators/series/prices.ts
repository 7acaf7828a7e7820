import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { wilderStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { change, finiteColumn, midpoint, signs, startColumn, subtract } from './columns.ts'
import { rmaSeededWithSmaStrict } from './smoothing.ts'

export function medianPrice({ high, low }: BarColumns): Column {
  return midpoint(high, low)
}

export function typicalPrice({ length, high, low, close }: BarColumns): Column {
  const prices = new Float64Array(length)
  for (let i = 0; i < length; i++) prices[i] = (high[i]! + low[i]! + close[i]!) / 3
  return prices
}

export function averagePrice({ length, open, high, low, close }: BarColumns): Column {
  const prices = new Float64Array(length)
  for (let i = 0; i < length; i++) prices[i] = (open[i]! + high[i]! + low[i]! + close[i]!) / 4
  return prices
}

export function finiteCloses({ close }: BarColumns): Column {
  return finiteColumn(close)
}

export function barRange({ high, low }: BarColumns): Column {
  return subtract(high, low)
}

/** A bar without a previous close has its own range; a bar with a missing price has none. */
export function trueRangeSeries({ length, high, low, close }: BarColumns): Column {
  const ranges = new Float64Array(length)
  let previousClose = NaN
  for (let i = 0; i < length; i++) {
    const range = high[i]! - low[i]!
    if (!Number.isFinite(range + close[i]!)) ranges[i] = NaN
    else if (!Number.isFinite(previousClose)) ranges[i] = Math.max(0, range)
    else ranges[i] = Math.max(range, Math.abs(high[i]! - previousClose), Math.abs(low[i]! - previousClose))
    previousClose = close[i]!
  }
  return ranges
}

/** Leaves out the first bar, which has no previous close. */
export function trueRangeFromSecondBar(bars: BarColumns): Column {
  return trueRangeSeries(bars).fill(NaN, 0, 1)
}

/** The line of the ATR indicator: it starts at bar `period`. */
export function atrFromSecondBar(bars: BarColumns, period: number): Column {
  return rmaSeededWithSmaStrict(trueRangeFromSecondBar(bars), period)
}

/** Counts the first bar too, and so starts at bar `period` − 1. */
export function atrFromFirstBar(bars: BarColumns, period: number): Column {
  return rmaSeededWithSmaStrict(trueRangeSeries(bars), period)
}

/** Has a value from the first bar on: the plain mean until the period is full. A bar without a range repeats it. */
export function runningAtr(bars: BarColumns, period: number): Column {
  const averages = trueRangeSeries(bars)
  let average = 0
  let count = 0
  for (let i = 0; i < averages.length; i++) {
    if (!Number.isNaN(averages[i])) average = wilderStep(average, averages[i]!, Math.min(++count, period))
    averages[i] = average
  }
  return averages
}

/** Empty unless both closes are positive. */
export function logReturns({ length, close }: BarColumns): Column {
  const returns = emptyColumn(length)
  for (let i = 1; i < length; i++)
    if (close[i]! > 0 && close[i - 1]! > 0) returns[i] = Math.log(close[i]! / close[i - 1]!)
  return returns
}

/** The whole volume for a close at the high, its negative for one at the low, 0 for a bar without range. */
export function moneyFlowVolume({ length, high, low, close, volume }: BarColumns): Column {
  const flows = new Float64Array(length)
  for (let i = 0; i < length; i++) {
    const range = high[i]! - low[i]!
    if (range !== 0) flows[i] = ((close[i]! - low[i]! - (high[i]! - close[i]!)) / range) * volume[i]!
  }
  return flows
}

/** 1 where the close rose, −1 where it fell; 0 where it stayed, and at the first bar. */
export function closeDirections({ close }: BarColumns): Column {
  return signs(change(close)).fill(0, 0, 1)
}

/** `amounts` at the bars where `values` rose (1), fell (−1) or stayed (0), else 0; empty at the first bar. */
export function amountsOnMove(values: Column, direction: 1 | 0 | -1, amounts: Column): Column {
  const result = startColumn(values.length, 1)
  for (let i = 1; i < result.length; i++) {
    const move = Number(values[i]! > values[i - 1]!) - Number(values[i]! < values[i - 1]!)
    result[i] = Number(move === direction) * (amounts[i] || 0)
  }
  return result
}
