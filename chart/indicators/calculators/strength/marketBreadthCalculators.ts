/*
 * Derives a running total, an oscillator and a ratio of two ratios from the direction of each
 * close. These directions feed all three, and the last one also takes the volume, through a
 * closure that runs once on counts and once on volume.
 */
import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { absolute, cumulativeSum, ratio } from '#packages/core/indicators/series/columns.ts'
import { amountsOnMove, closeDirections } from '#packages/core/indicators/series/prices.ts'
import { rollingSum } from '#packages/core/indicators/series/rolling.ts'
import { emaDifference } from '#packages/core/indicators/series/smoothing.ts'

export const marketBreadthCalculators: CalculatorGroup = {
  MKTBREADTH: calculateMktBreadth,
}

const TRIN_PERIOD = 20

/** Breadth formulas on one instrument, each bar an advance or a decline. `mode` only picks the series that is shown. */
function calculateMktBreadth(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close, volume } = bars
  const period = periodParam(params.emaPeriod, 19)
  const net = closeDirections(bars)
  const advancesToDeclines = (amounts: Column) => {
    // The first bar has no earlier close to move from, so its amount is set to 0 before summing.
    const sumOn = (direction: 1 | -1) => rollingSum(amountsOnMove(close, direction, amounts).fill(0, 0, 1), TRIN_PERIOD)
    return ratio(sumOn(1), sumOn(-1), 0)
  }
  // With 12 advances to 8 declines and volumes of 300 to 100, trin is 1.5 / 3 = 0.5. The default
  // period of 19 pairs with 39.
  return toResult('MKTBREADTH', {
    adLine: cumulativeSum(net),
    mcClellan: emaDifference(net, period, 2 * period + 1),
    trin: ratio(advancesToDeclines(absolute(net)), advancesToDeclines(volume), 1),
  })
}
