import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { addScaled, subtract } from '#chart/indicators/math/columns.ts'
import { rawStochastic } from '#chart/indicators/math/extremes.ts'
import { numberParamFromKeys, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smoothFromSeed } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { rmaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'

const NEUTRAL = 50

/** The stochastic as A-share charts draw it: smoothed recursively from 50. J may leave the range of 0 to 100. */
export function calculateKdj(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { k, smoothAsD } = fastK(bars, params)
  const d = smoothAsD(k)
  return toResult('KDJ', { k, d, j: addScaled(k, subtract(k, d), 2) })
}

/** The K line, and the two smoothings that the parameters ask for. */
export function fastK(bars: BarColumns, params: CalculatorParams) {
  const smoothing = (keys: string[]) => (values: Column) =>
    smoothFromSeed(values, NEUTRAL, rmaAlpha(numberParamFromKeys(params, keys, 3, 1)))
  const smoothAsK = smoothing(['kPeriod', 'kSmooth'])
  const smoothAsD = smoothing(['dPeriod', 'dSmooth'])
  return { k: smoothAsK(rawStochastic(bars, periodParam(params.period, 9), NEUTRAL)), smoothAsK, smoothAsD }
}
