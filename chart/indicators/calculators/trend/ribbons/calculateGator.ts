/*
 * Takes the finished lines from alligatorLines and keeps only the size of each gap, not which line
 * is on top: jaw to teeth at or above 0, teeth to lips at or below it.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, buildColumn, subtract } from '#chart/indicators/math/columns.ts'
import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { alligatorLines } from './calculateAlligator.ts'

/** The two gaps between the Alligator's lines, one drawn upward and one downward. */
export function calculateGator(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { jaw, teeth, lips } = alligatorLines(bars, params)
  // Subtracting from 0 gives 0 where two lines meet; a bare minus sign would give -0.
  return toResult('GATOR', {
    gatorUp: absolute(subtract(jaw, teeth)),
    gatorDown: buildColumn(bars.length, (i) => 0 - Math.abs(teeth[i]! - lips[i]!)),
  })
}
