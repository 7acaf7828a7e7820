import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { SIGN_OF_SIDE, type Side } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rsiSeries } from '#chart/indicators/math/smoothing.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

interface PivotRule {
  left: number
  right: number
  /** The most bars between the two pivots compared. */
  maxDistance: number
}

/**
 * Marks a new price extreme that the RSI does not confirm. A mark stands at its pivot, so it appears `pivotRight` bars
 * late.
 */
export function calculateDivergence(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const rsi = rsiSeries(bars.close, periodParam(params.rsiPeriod, 14))
  const rule = {
    left: periodParam(params.pivotLeft, 5),
    right: periodParam(params.pivotRight, 5),
    maxDistance: periodParam(params.lookback, 30, 5),
  }
  return toResult('DIVERGENCE', {
    rsi,
    bull: divergences(bars, rsi, 'low', rule),
    bear: divergences(bars, rsi, 'high', rule),
  })
}

function divergences(bars: BarColumns, rsi: Column, side: Side, rule: PivotRule): Column {
  const prices = bars[side]
  const sign = SIGN_OF_SIDE[side]
  const marks = emptyColumn(bars.length)
  let previous = -Infinity
  for (let i = rule.left; i < bars.length - rule.right; i++) {
    if (!isPivot(prices, i, sign, rule) || !isPivot(rsi, i, sign, rule)) continue
    const isNear = i - previous <= rule.maxDistance
    if (isNear && sign * prices[i]! > sign * prices[previous]! && sign * rsi[i]! < sign * rsi[previous]!)
      marks[i] = rsi[i]!
    previous = i
  }
  return marks
}

/** Equal neighbours pass; empty ones do not. */
function isPivot(values: Column, index: number, sign: number, { left, right }: PivotRule): boolean {
  for (let i = index - left; i <= index + right; i++) if (!(sign * values[i]! <= sign * values[index]!)) return false
  return true
}
