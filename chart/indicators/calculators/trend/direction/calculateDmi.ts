/*
 * Splits each bar's move into an upward or a downward part and sets the smoothed parts against the
 * average true range. directionalLines does the work for all three lines; calculateDmi reads the
 * period and packs them, while calculateAdx takes just the last.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, add, buildColumn, change, delay, percentRatio, subtract } from '#chart/indicators/math/columns.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { atrFromSecondBar } from '#chart/indicators/math/prices.ts'
import { rmaSeededWithSmaStrict } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Wilder's directional movement: the upward and downward share of the true range, and how much they differ. */
export function calculateDmi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('DMI', directionalLines(bars, periodParam(params.period, 14)))
}

export function directionalLines(bars: BarColumns, period: number) {
  const upMoves = change(bars.high)
  // Yesterday's low comes first, so a fall from 50 to 48 counts as a positive 2.
  const downMoves = subtract(delay(bars.low), bars.low)
  const atr = atrFromSecondBar(bars, period)
  const shareOf = (moves: Column, opposite: Column) => {
    // Moves of 3 up and 2 down give 3 for up and 0 for down; a tie gives 0 for both.
    const winning = buildColumn(bars.length, (i) => (moves[i]! > Math.max(opposite[i]!, 0) ? moves[i]! : 0), 1)
    return percentRatio(rmaSeededWithSmaStrict(winning, period), atr, 0)
  }
  const pdi = shareOf(upMoves, downMoves)
  const mdi = shareOf(downMoves, upMoves)
  // Lines at 30 and 10 differ by 20 out of 40, which is 50.
  const dx = percentRatio(absolute(subtract(pdi, mdi)), add(pdi, mdi), 0)
  return { pdi, mdi, adx: rmaSeededWithSmaStrict(dx, period) }
}
