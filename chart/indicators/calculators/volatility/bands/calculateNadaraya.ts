/*
 * Smooths the closes with bell-shaped weights on both sides of each bar and puts bands of average
 * true range around the result. The bandwidth sets the width of the bell and, above a floor, the
 * period of the range. Every bar scans its neighbours out to a radius, so the work grows with bars
 * times radius.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround, buildColumn, cumulativeSum } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * Keeps the bandwidth above zero, as the weights divide by it.
 */
const MIN_BANDWIDTH = 0.01
const RADIUS_IN_BANDWIDTHS = 8
const MIN_RADIUS_BARS = 100
const MIN_ATR_PERIOD = 14

/**
 * Nadaraya–Watson envelope. Its bell of weights reaches into later bars too, so recent values change as bars arrive.
 */
export function calculateNadaraya(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const bandwidth = Math.max(MIN_BANDWIDTH, paramOrDefault(params.bandwidth, 8))
  const nw = smoothBothWays(bars.close, bandwidth)
  // The default bandwidth of 8 is raised to a period of 14, while 20 stays 20.
  const atr = atrFromSecondBar(bars, Math.max(MIN_ATR_PERIOD, Math.round(bandwidth)))
  return toResult('NADARAYA', { nw, ...bandsAround(nw, atr, paramOrDefault(params.multiplier, 3)) })
}

function smoothBothWays(values: Column, bandwidth: number): Column {
  // The default bandwidth of 8 asks for 64 bars and gets the minimum of 100; 20 asks for 160. The
  // series length caps both.
  const radius = Math.floor(Math.min(values.length, Math.max(RADIUS_IN_BANDWIDTHS * bandwidth, MIN_RADIUS_BARS)))
  const weights = buildColumn(radius + 1, (distance) => Math.exp(-0.5 * (distance / bandwidth) ** 2))
  // Entry n holds the sum of the weights from distance 0 to n, so the loop finds each bar's total
  // weight without adding it up again.
  const weightWithin = cumulativeSum(weights)
  const smoothed = new Float64Array(values.length)
  for (let i = 0; i < values.length; i++) {
    const before = Math.min(radius, i)
    const after = Math.min(radius, values.length - 1 - i)
    // Both sides count the bar's own weight of 1.
    const totalWeight = weightWithin[before]! + weightWithin[after]! - 1
    // Averaging distances from the bar's own close and adding that close back equals the weighted
    // mean, and a flat stretch returns its price exactly.
    smoothed[i] = values[i]! + weightedDistances(values, weights, i, before, after) / totalWeight
  }
  return smoothed
}

/**
 * Near either end one side has fewer bars. The common part is summed in pairs, then at most one of
 * the last two loops runs for the longer side.
 */
function weightedDistances(values: Column, weights: Column, i: number, before: number, after: number): number {
  const base = values[i]!
  const paired = Math.min(before, after)
  let sum = 0
  for (let step = 1; step <= paired; step++) sum += weights[step]! * (values[i - step]! + values[i + step]! - 2 * base)
  for (let step = paired + 1; step <= before; step++) sum += weights[step]! * (values[i - step]! - base)
  for (let step = paired + 1; step <= after; step++) sum += weights[step]! * (values[i + step]! - base)
  return sum
}
