import { percentRatio, positivePart, subtract } from '#chart/indicators/math/columns.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'

const WITHOUT_DOWNWARD_PUSH = 200

/** How far the bars reached above `reference`, in percent of how far they reached below it. */
export function pushRatio({ high, low }: BarColumns, reference: Column, period: number): Column {
  const upward = rollingSum(positivePart(subtract(high, reference)), period)
  const downward = rollingSum(realSpreads(positivePart(subtract(reference, low)), low), period)
  return percentRatio(upward, downward, WITHOUT_DOWNWARD_PUSH)
}
