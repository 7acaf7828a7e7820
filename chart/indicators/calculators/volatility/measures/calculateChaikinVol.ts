/*
 * Measures whether bars are getting wider or narrower by comparing their smoothed range with its
 * own earlier value.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { rateOfChange } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange } from '#chart/indicators/math/prices.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Chaikin volatility: the rate of change of the smoothed bar range. */
export function calculateChaikinVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The range is smoothed before it is compared, which keeps one wide bar from dominating.
  // `period` sets the smoothing and `rocPeriod` the distance looked back; both default to 10 but
  // are independent.
  return toResult('CHAIKINVOL', {
    cv: rateOfChange(
      emaSeededWithSma(barRange(bars), periodParam(params.period, 10)),
      periodParam(params.rocPeriod, 10),
    ),
  })
}
