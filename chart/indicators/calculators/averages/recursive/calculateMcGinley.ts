import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** McGinley dynamic: an average that follows falls faster than rises. After a value of 0 it restarts at the close. */
export function calculateMcGinley(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  let average = 0
  const mcginley = buildColumn(bars.length, (i) => {
    const close = bars.close[i]!
    const growthSquared = (close / average) ** 2
    const divisor = period * growthSquared * growthSquared
    if (average === 0 || !Number.isFinite(average)) average = close
    else if (divisor !== 0) average += (close - average) / divisor
    return average
  })
  return toResult('MCGINLEY', { mcginley })
}
