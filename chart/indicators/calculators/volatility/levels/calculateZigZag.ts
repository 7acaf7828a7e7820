/*
 * Walks the bars once, carrying the current direction and the furthest price reached in it, and
 * writes that price down as a swing once the market turns far enough. Bars between swings stay
 * empty.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const MIN_DEVIATION_PERCENT = 0.01

/** Swing points at least `deviation` percent apart. The last one is unconfirmed and moves as bars arrive. */
export function calculateZigZag(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const deviation = Math.max(MIN_DEVIATION_PERCENT, paramOrDefault(params.deviation, 5)) / 100
  const zigzag = emptyColumn(bars.length)
  if (bars.length < 2) return toResult('ZIGZAG', { zigzag })

  let side = close[1]! >= close[0]! ? 1 : -1
  // The first point is the opening close, not a high or low.
  let extreme = close[0]!
  let extremeAt = 0
  zigzag[0] = extreme
  for (let i = 1; i < bars.length; i++) {
    const ahead = side === 1 ? high[i]! : low[i]!
    const behind = side === 1 ? low[i]! : high[i]!
    // Strictly beyond, so the earliest of equal extremes keeps the swing.
    if (side * ahead > side * extreme) {
      extreme = ahead
      extremeAt = i
    }
    // At 5 percent, a high of 100 is confirmed by a low under 95, and a low of 100 by a high over
    // 105.
    if (side * behind < side * extreme * (1 - side * deviation)) {
      zigzag[extremeAt] = extreme
      extreme = behind
      extremeAt = i
      side = -side
    }
  }
  zigzag[extremeAt] = extreme
  return toResult('ZIGZAG', { zigzag })
}
