/*
 * Derives a signed force from volume, trend direction and bar range, then reads the gap between
 * two averages of it, with a further average as signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaDifference, emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Klinger oscillator: a fast less a slow average of the volume force. An unchanged price counts as falling. */
export function calculateKlinger(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('KLINGER', {})
  const kvo = emaDifference(volumeForce(bars), periodParam(params.fast, 34), periodParam(params.slow, 55))
  return toResult('KLINGER', { kvo, signal: emaSeededWithSma(kvo, periodParam(params.signal, 13)) })
}

/**
 * Needs the bar before, so the first entry stays empty.
 */
function volumeForce({ length, high, low, close, volume }: BarColumns): Column {
  const force = emptyColumn(length)
  // Matches neither 1 nor −1, so the first computed bar starts a new trend.
  let previousTrend = 0
  let trendRange = 0
  for (let i = 1; i < length; i++) {
    const trend = high[i]! + low[i]! + close[i]! > high[i - 1]! + low[i - 1]! + close[i - 1]! ? 1 : -1
    const range = high[i]! - low[i]!
    // Ranges add up while the direction holds and start again when it turns.
    trendRange = trend === previousTrend ? trendRange + range : range
    previousTrend = trend
    // A bar that opens a trend gets the factor 1. If a range of 6 follows one of 2, the factor is
    // |12 / 8 − 1| = 0.5. The zero check avoids 0 / 0.
    force[i] = trendRange === 0 ? 0 : volume[i]! * Math.abs((2 * range) / trendRange - 1) * trend * 100
  }
  return force
}
