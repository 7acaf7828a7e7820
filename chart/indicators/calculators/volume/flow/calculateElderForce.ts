/*
 * Weighs price moves by the volume behind them, then averages the products.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, finiteOrEmpty } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Force index: the close's change times the volume, smoothed. */
export function calculateElderForce(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close, volume } = bars
  // Starts at 1 because the first bar has no earlier close. The `|| 0` turns NaN into 0, so one
  // bad bar does not carry on through the average. A rise of 0.5 on 200 gives 100.
  const force = buildColumn(bars.length, (i) => finiteOrEmpty((close[i]! - close[i - 1]!) * volume[i]!) || 0, 1)
  return toResult('ELDERFORCE', { efi: emaSeededWithSma(force, periodParam(params.period, 13)) })
}
