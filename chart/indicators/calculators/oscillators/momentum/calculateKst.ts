import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { add, rateOfChange, scale } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Default periods of the four terms; a term's weight is its number. */
const TERMS = [
  { roc: 10, sma: 10 },
  { roc: 15, sma: 10 },
  { roc: 20, sma: 10 },
  { roc: 30, sma: 15 },
]

/** Know sure thing: four averaged rates of change, the slower ones weighing more. */
export function calculateKst(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('KST', {})
  const kst = TERMS.map(({ roc, sma }, index) => {
    const term = index + 1
    const rate = rateOfChange(bars.close, periodParam(params[`roc${term}`], roc))
    return scale(smaFullWindow(rate, periodParam(params[`sma${term}`], sma)), term)
  }).reduce(add)
  return toResult('KST', { kst, kstSignal: smaFullWindow(kst, periodParam(params.signal, 9)) })
}
