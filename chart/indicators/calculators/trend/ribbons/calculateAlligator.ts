/*
 * Derives three lines from one median price column, each smoothed over its own period and then
 * delayed by a fixed number of bars. The work sits in alligatorLines, which returns the bare
 * columns, so that calculateGator measures its gaps on exactly the same lines.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { delay } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { medianPrice } from '#chart/indicators/math/prices.ts'
import { rmaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * These stay fixed when the period parameters change.
 */
const SHIFT_BARS = { jaw: 8, teeth: 5, lips: 3 }

/** Three Wilder averages of the median price, shifted forward. They end at the last bar. */
export function calculateAlligator(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ALLIGATOR', alligatorLines(bars, params))
}

export function alligatorLines(bars: BarColumns, params: CalculatorParams) {
  const price = medianPrice(bars)
  // With its shift of 8, the jaw at bar 20 is the average as it stood at bar 12.
  return {
    jaw: delay(rmaSeededWithSmaStrict(price, periodParam(params.jawPeriod, 13)), SHIFT_BARS.jaw),
    teeth: delay(rmaSeededWithSmaStrict(price, periodParam(params.teethPeriod, 8)), SHIFT_BARS.teeth),
    lips: delay(rmaSeededWithSmaStrict(price, periodParam(params.lipsPeriod, 5)), SHIFT_BARS.lips),
  }
}
