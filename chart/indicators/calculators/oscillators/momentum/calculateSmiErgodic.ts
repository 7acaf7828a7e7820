/*
 * Borrows the double smoothing of the true strength index, with its own default periods, and adds
 * an exponential average as the signal.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emaSeededWithSma } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { trueStrength } from './calculateTsi.ts'

/** The true strength index with shorter periods, but empty where nothing has moved. */
export function calculateSmiErgodic(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('SMIERGODIC', {})
  // The periods are applied in the order listed. NaN marks bars without movement as empty, where 0
  // would read as a balanced market.
  const smi = trueStrength(bars.close, [periodParam(params.period, 20), periodParam(params.smooth, 5)], NaN)
  return toResult('SMIERGODIC', { smi, signal: emaSeededWithSma(smi, periodParam(params.signal, 5)) })
}
