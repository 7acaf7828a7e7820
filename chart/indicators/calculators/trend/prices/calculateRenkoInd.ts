/*
 * Turns the bars into renko bricks, then spreads each brick's close over the bars until the next
 * brick begins, so that the bricks line up with the ordinary bars.
 */
import { buildRenkoBricks } from '#chart/engine/series/renko/buildRenkoBricks.ts'
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The close of the newest renko brick, in the series of its direction. Without a brick size the true range sets it. */
export function calculateRenkoInd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fixedSize = paramOrDefault(params.brickSize, 0)
  const bricks = buildRenkoBricks(
    bars,
    fixedSize > 0
      ? { mode: 'fixed', fixedSize }
      : {
          mode: 'atr',
          atrPeriod: paramOrDefault(params.atrPeriod, 14),
          atrMultiplier: paramOrDefault(params.atrMultiplier, 1),
        },
  )
  const renkoUp = emptyColumn(bars.length)
  const renkoDown = emptyColumn(bars.length)
  bricks.forEach(({ direction, close, sourceIndex }, index) => {
    const levels = direction === 1 ? renkoUp : renkoDown
    // The last brick has no successor, and an undefined end lets fill run to the last bar. Of
    // bricks that share a source bar only the last shows: with sources 4, 4 and 7 the first fills
    // nothing and the second fills bars 4 to 6.
    levels.fill(close, sourceIndex, bricks[index + 1]?.sourceIndex)
  })
  return toResult('RENKO_IND', { renkoUp, renkoDown })
}
