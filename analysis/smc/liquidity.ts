// The places that price is expected to come back to: gaps that it left open, and highs or lows that it met twice.
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import type { SmcEqualLevel, SmcFairValueGap } from '#packages/core/analysis/SmcResult.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { atrFromFirstBar } from '#packages/core/indicators/series/prices.ts'
import { labelOf } from './labels.ts'

const TOLERANCE_ATR_PERIOD = 14
/**
 * These two floors serve only while the ATR is still NaN; the second matters for prices close to
 * zero.
 */
const MIN_RELATIVE_TOLERANCE = 1e-6
const MIN_TOLERANCE = 1e-9

/** Returns the gaps that are still open after the last bar, oldest first. */
export function findFairValueGaps(bars: BarColumns, params: SmcParams): SmcFairValueGap[] {
  const { high, low, close, time } = bars
  const isTouchEnough = params.fvgMitigationMode === 'touch'
  // The newest open gap on each side lies nearest to the price, so only the end of each list needs a test.
  const bullish: SmcFairValueGap[] = []
  const bearish: SmcFairValueGap[] = []
  // Price comes back to a bullish gap from above, so it touches the top first and has filled the
  // gap at the bottom. For a bearish gap the edges are swapped.
  const bullishEdge = isTouchEnough ? 'top' : 'bottom'
  const bearishEdge = isTouchEnough ? 'bottom' : 'top'
  const gapAt = (endIndex: number, bias: 1 | -1, top: number, bottom: number): SmcFairValueGap => {
    return { bias, top, bottom, startIndex: endIndex - 2, endIndex, time: time[endIndex]!, mitigated: false }
  }

  for (let i = 2; i < bars.length; i++) {
    // Old gaps are tested before a new one is added. A new bullish gap has this very low as its
    // top, so in touch mode the test would remove it at once.
    while (bullish.length > 0 && low[i]! <= bullish.at(-1)![bullishEdge]) bullish.pop()
    while (bearish.length > 0 && high[i]! >= bearish.at(-1)![bearishEdge]) bearish.pop()
    // The bar between must also close beyond the old high. With a high of 10 two bars ago, a close
    // of 13 and now a low of 12, the gap runs from 10 to 12.
    if (low[i]! > high[i - 2]! && close[i - 1]! > high[i - 2]!) bullish.push(gapAt(i, 1, low[i]!, high[i - 2]!))
    else if (high[i]! < low[i - 2]! && close[i - 1]! < low[i - 2]!) bearish.push(gapAt(i, -1, low[i - 2]!, high[i]!))
  }
  return [...bullish, ...bearish].sort((a, b) => a.endIndex - b.endIndex)
}

export function findEqualLevels(bars: BarColumns, params: SmcParams): SmcEqualLevel[] {
  const { equalHLBars: reach, equalHLThreshold } = params
  const averageRange = atrFromFirstBar(bars, TOLERANCE_ATR_PERIOD)
  const levels: SmcEqualLevel[] = []

  // The sign lets one loop serve both sides: with -1, the lowest low counts as the highest value.
  const scanSide = (type: 'EQH' | 'EQL', prices: Column, sign: number) => {
    let previous = -1
    // Stops `reach` bars before the end, because a pivot is known only once that many bars have
    // followed it.
    for (let index = 0; index + reach < bars.length; index++) {
      if (!isStrictPivot(prices, index, reach, sign)) continue
      // Each pivot is compared only with the one just before it, and replaces it even when the two
      // are not equal. Peaks that match with a different one between them make no pair.
      const startIndex = previous
      previous = index
      if (startIndex < 0) continue
      const price = prices[index]!
      const difference = Math.abs(price - prices[startIndex]!)
      const atr = averageRange[index + reach]!
      // Taking the difference itself as the unit means that, for a threshold below 1, only a floor
      // can make two prices equal. At a price of 100 and a threshold of 0.1, they may differ by
      // 0.00001.
      const unit = Number.isNaN(atr)
        ? Math.max(difference, Math.abs(price) * MIN_RELATIVE_TOLERANCE, MIN_TOLERANCE)
        : atr
      const threshold = unit * equalHLThreshold
      if (difference > threshold) continue
      const place = { price: (price + prices[startIndex]!) / 2, startIndex, endIndex: index, time: bars.time[index]! }
      levels.push({ type, ...place, threshold, label: labelOf(type, params) })
    }
  }
  scanSide('EQH', bars.high, 1)
  scanSide('EQL', bars.low, -1)
  return levels.sort((a, b) => a.endIndex - b.endIndex)
}

/**
 * A tie on either side rules the bar out, so a flat top of two equal highs has no pivot. Near the
 * start the left side is simply shorter; the caller ensures that the right side exists.
 */
function isStrictPivot(prices: Column, index: number, reach: number, sign: number): boolean {
  for (let i = Math.max(0, index - reach); i <= index + reach; i++) {
    if (i !== index && sign * prices[i]! >= sign * prices[index]!) return false
  }
  return true
}
