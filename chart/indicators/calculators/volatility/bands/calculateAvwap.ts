import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { bandsAround } from '#chart/indicators/math/columns.ts'
import { extremeIndexFrom } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { typicalPrice } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'

/** The swing that anchors the line is sought from this share of the bars on. */
const SWING_SEARCH_START = 0.67

/**
 * VWAP from an anchor bar, which moves as bars arrive. A bar without volume weighs 1; `stdDevBands` counts the pairs of
 * bands and does not scale them.
 */
export function calculateAvwap(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const price = typicalPrice(bars)
  const avwap = emptyColumn(bars.length)
  const deviation = emptyColumn(bars.length)
  // West's update: it sums squared distances from the moving mean, where squared prices would lose the cents.
  let totalWeight = 0
  let mean = 0
  let squares = 0
  for (let i = findAnchor(bars, params); i < bars.length; i++) {
    const weight = bars.volume[i] || 1
    const distance = price[i]! - mean
    const share = weight / (totalWeight + weight)
    squares += totalWeight * share * distance * distance
    totalWeight += weight
    mean += share * distance
    avwap[i] = mean
    deviation[i] = realSpread(Math.sqrt(squares / totalWeight), mean)
  }
  const pairCount = paramOrDefault(params.stdDevBands, 2)
  const inner = bandsAround(avwap, deviation, pairCount > 0 ? 1 : NaN)
  const outer = bandsAround(avwap, deviation, pairCount >= 2 ? 2 : NaN)
  return toResult('AVWAP', {
    avwap,
    upper1: inner.upper,
    lower1: inner.lower,
    upper2: outer.upper,
    lower2: outer.lower,
  })
}

/** A given bar, else the busiest of the last `lookback`, else the recent extreme further from the last close. */
function findAnchor({ length, high, low, close, volume }: BarColumns, params: CalculatorParams): number {
  const anchorBars = periodParam(params.anchorBars, 0, 0)
  if (anchorBars > 0 && anchorBars < length) return length - 1 - anchorBars

  const lookback = periodParam(params.lookback, 60, 0)
  if (lookback > 0)
    return extremeIndexFrom(
      volume.map((traded) => traded || 0),
      Math.max(0, length - lookback),
      'high',
    )

  const first = Math.floor(SWING_SEARCH_START * length)
  const highAt = extremeIndexFrom(high, first, 'high')
  const lowAt = extremeIndexFrom(low, first, 'low')
  const lastClose = close[length - 1]!
  return Math.abs(high[highAt]! - lastClose) > Math.abs(lastClose - low[lowAt]!) ? highAt : lowAt
}
