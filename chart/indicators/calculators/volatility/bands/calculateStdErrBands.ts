/*
 * Fits a line to each window of closes, takes its value at the newest bar as the middle and widens
 * it by the scatter of the closes around that line.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { regressionWithError } from '#chart/indicators/math/rescanning.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The regression line's end with bands of its standard error, which needs at least three bars. */
export function calculateStdErrBands(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STDERRBANDS', {})
  const period = periodParam(params.period, 20)
  // Shorter periods still return all three series at full length but empty, so the result keeps
  // its shape.
  if (period < 3)
    return toResult('STDERRBANDS', {
      mid: emptyColumn(bars.length),
      upper: emptyColumn(bars.length),
      lower: emptyColumn(bars.length),
    })
  // Slope and intercept use up two degrees of freedom, which leaves 18 of 20 bars. A period of 2
  // would leave none, hence the guard above.
  const { line, error } = regressionWithError(bars.close, period, period - 2)
  return toResult('STDERRBANDS', { mid: line, ...bandsAround(line, error, paramOrDefault(params.multiplier, 2)) })
}
