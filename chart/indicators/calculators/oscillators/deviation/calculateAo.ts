/*
 * Subtracts a slow simple average of the median price from a fast one and returns the difference
 * as a single line.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { medianPrice } from '#chart/indicators/math/prices.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Awesome oscillator: a fast less a slow simple average of the median price. */
export function calculateAo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('AO', { ao: awesomeLine(bars, params) })
}

/**
 * Hands back the bare column, so the line can be used without unpacking a result.
 */
export function awesomeLine(bars: BarColumns, params: CalculatorParams): Column {
  const price = medianPrice(bars)
  // The order sets the sign: averages of 12 (fast) and 10 (slow) give 2.
  return subtract(smaFullWindow(price, periodParam(params.fast, 5)), smaFullWindow(price, periodParam(params.slow, 34)))
}
