/*
 * Sums the money flow into a running line, then takes the gap between two averages of it, which
 * shows whether the flow is gaining or losing pace.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { cumulativeSum } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { moneyFlowVolume } from '#chart/indicators/math/prices.ts'
import { emaDifference } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Chaikin oscillator: a fast less a slow average of the accumulation line. */
export function calculateChaikin(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // Only the line's movement matters: a constant added to the running total would cancel out in
  // the difference.
  return toResult('CHAIKIN', {
    chaikin: emaDifference(
      cumulativeSum(moneyFlowVolume(bars)),
      periodParam(params.fast, 3),
      periodParam(params.slow, 10),
    ),
  })
}
