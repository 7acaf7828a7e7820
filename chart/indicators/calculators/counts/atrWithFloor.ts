import { buildColumn } from '#chart/indicators/math/columns.ts'
import { trueRangeSeries } from '#chart/indicators/math/prices.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { wilderStep } from '#packages/core/indicators/steps/smoothingSteps.ts'

const PERIOD = 14
const MIN_SHARE_OF_CLOSE = 0.002
/** Only at a price of 0: as a floor for all, it would be most of the price of a coin at 0.000000002. */
const RANGE_AT_ZERO = 1e-9

/** An average true range that is safe to divide by: it exists from the first bar on and never reaches 0. */
export function atrWithFloor(bars: BarColumns): Column {
  const ranges = trueRangeSeries(bars)
  let average = 0
  return buildColumn(bars.length, (i) => {
    // While the period fills, this step is the plain mean.
    if (!Number.isNaN(ranges[i])) average = wilderStep(average, ranges[i]!, Math.min(i + 1, PERIOD))
    return Math.max(average, Math.abs(bars.close[i]!) * MIN_SHARE_OF_CLOSE) || RANGE_AT_ZERO
  })
}
