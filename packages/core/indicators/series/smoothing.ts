// Recursive averages. An empty input gives an empty output, and the average goes on across the gap.
import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import { rsiFromAverages } from '#packages/core/indicators/steps/rsiFromAverages.ts'
import { blendStep, emaAlpha, rmaAlpha, wilderStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { startColumn } from './columns.ts'

/** A series with fewer values than the period gets early values, seeded with its first one. */
export function emaSeededWithSma(values: Column, period: number): Column {
  return smoothFromMean(values, hasPresentValues(values, period) ? period : 1, emaAlpha(period))
}

export function emaSeededWithSmaStrict(values: Column, period: number, into?: Column): Column {
  return smoothFromMean(values, period, emaAlpha(period), into)
}

/** Returns Wilder's average. */
export function rmaSeededWithSmaStrict(values: Column, period: number): Column {
  return smoothFromMean(values, period, rmaAlpha(period))
}

/** The fast average less the slow one, both with early values. */
export function emaDifference(values: Column, fastPeriod: number, slowPeriod: number): Column {
  const difference = emaSeededWithSma(values, fastPeriod)
  const slow = emaSeededWithSma(values, slowPeriod)
  for (let i = 0; i < slow.length; i++) difference[i]! -= slow[i]!
  return difference
}

/**
 * Starts at the `seedCount`-th present value, with the mean so far. A caller that smooths again and again may pass a
 * column of the same length as `into`, which is overwritten and returned.
 */
export function smoothFromMean(values: Column, seedCount: number, factor: number, into?: Column): Column {
  let base = NaN
  let sum = 0
  let count = 0
  for (let i = 0; i < values.length && seedCount > 0; i++) {
    if (Number.isNaN(values[i])) continue
    if (count === 0) base = values[i]!
    sum += values[i]! - base
    if (++count < seedCount) continue
    const seed = base + sum / count
    const averages = smoothFromSeed(values, seed, factor, i + 1, into)
    averages[i] = seed
    return averages
  }
  return into?.fill(NaN) ?? emptyColumn(values.length)
}

/** `seed` is the average before the entry `first`. */
export function smoothFromSeed(values: Column, seed: number, factor: number, first = 0, into?: Column): Column {
  const averages = into?.fill(NaN, 0, first) ?? startColumn(values.length, first)
  let average = seed
  for (let i = first; i < values.length; i++) {
    const value = values[i]!
    if (Number.isNaN(value)) averages[i] = NaN
    else averages[i] = average = blendStep(average, value, factor)
  }
  return averages
}

/** The relative strength index of a series without gaps, from entry `period` on. */
export function rsiSeries(values: Column, period: number): Column {
  const rsi = startColumn(values.length, period)
  let gain = 0
  let loss = 0
  for (let i = 1; i < values.length; i++) {
    const move = values[i]! - values[i - 1]!
    // No branch on the sign: it would be mispredicted on every second bar.
    const rise = (Math.abs(move) + move) / 2
    // While fewer moves than the period are in, this step is their plain mean.
    const length = Math.min(i, period)
    gain = wilderStep(gain, rise, length)
    loss = wilderStep(loss, rise - move, length)
    if (i >= period) rsi[i] = rsiFromAverages(gain, loss)
  }
  return rsi
}

function hasPresentValues(values: Column, wanted: number): boolean {
  let count = 0
  for (let i = 0; i < values.length && count < wanted; i++) if (!Number.isNaN(values[i])) count++
  return count >= wanted
}
