import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { change, ratio, scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barRange, medianPrice } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Ease of movement: how far the median price moves for the volume spent on each unit of range. */
export function calculateEom(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const volumeUnits = scale(bars.volume, 1 / paramOrDefault(params.divisor, 100_000_000))
  const ease = ratio(change(medianPrice(bars)), ratio(volumeUnits, barRange(bars), 0), 0)
  return toResult('EOM', { eom: smaFullWindow(ease, periodParam(params.period, 14)) })
}
