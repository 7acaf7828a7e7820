/*
 * Sets the signed money flow of a window against the whole volume of that same window.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { ratio } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { moneyFlowVolume } from '#chart/indicators/math/prices.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Chaikin money flow: the share of recent volume that was accumulation, from −1 to 1. */
export function calculateCmf(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  // Summing before dividing lets busy bars weigh more: flows of 50 and −20 on volumes of 100 each
  // give 30 / 200, or 0.15.
  return toResult('CMF', { cmf: ratio(rollingSum(moneyFlowVolume(bars), period), rollingSum(bars.volume, period), 0) })
}
