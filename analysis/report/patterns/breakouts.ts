/*
 * Finds prices that have left a level behind: an earlier extreme, a moving average, a Bollinger
 * band or the bar before. Each rule reads the shared `DetectorSeries` and returns findings, which
 * `createFamily` turns into records with a strength. The gap rule searches several bars, while the
 * others judge the newest state and report at the last bar. `among` keeps a rule from running on
 * too few bars for it.
 */
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { lastValue } from '#analysis/report/series.ts'
import {
  createFamily,
  type DetectorSeries,
  type Finding,
  type PatternRule,
  type PatternType,
} from './DetectedPattern.ts'

const FEWEST_BARS = 10
/** These follow the volatility: a volume against its mean, and shares of a price. */
const VOLUME_RATIO = 1.2
const PRICE_MARGIN = 0.002
const GAP_SIZE = 0.01
const GAP_BARS = 10

/** Bars counted back from the end, both included. The last one is bar 1. */
interface Stretch {
  /**
   * The larger number of the two, as it lies further back.
   */
  from: number
  to: number
}
/**
 * Leaves out the five newest bars, so that a breakout within them doesn't raise the very level it
 * has to beat.
 */
const BEFORE_LAST_WEEK: Stretch = { from: 60, to: 6 }
const BEFORE_LAST_DAYS: Stretch = { from: 30, to: 4 }
const ALL_BUT_LAST: Stretch = { from: 60, to: 2 }

export const detectBreakoutPatterns = createFamily(
  {
    resistance_breakout: among(30, (series, scaled) => {
      const level = highestOf(series, BEFORE_LAST_WEEK)
      // With a sensitivity multiplier of 1, a level of 100 is broken above 100.2. With a
      // multiplier of 2 the margin grows by a quarter, and the close must be above 100.25.
      const isBroken = lastCloseOf(series) > level * (1 + scaled(PRICE_MARGIN))
      if (!isBroken || !isBusy(series, scaled(VOLUME_RATIO))) return []
      return atEnd(series, { confidence: 75, key: 'analysisData.detector.breakoutResistance', price: level })
    }),
    support_breakdown: among(30, (series, scaled) => {
      const level = lowestOf(series, BEFORE_LAST_WEEK)
      const isBroken = lastCloseOf(series) < level * (1 - scaled(PRICE_MARGIN))
      if (!isBroken || !isBusy(series, scaled(VOLUME_RATIO))) return []
      return atEnd(series, { confidence: 75, key: 'analysisData.detector.breakoutSupport', price: level })
    }),
    range_breakout: among(25, (series, scaled) => {
      const [top, bottom] = [highestOf(series, BEFORE_LAST_DAYS), lowestOf(series, BEFORE_LAST_DAYS)]
      // Volume plays no part here, unlike in the two rules above.
      const [close, margin] = [lastCloseOf(series), scaled(PRICE_MARGIN)]
      return atEndWhere(series, 70, [
        { holds: close > top * (1 + margin), key: 'analysisData.detector.breakoutRangeUp', price: top },
        { holds: close < bottom * (1 - margin), key: 'analysisData.detector.breakoutRangeDown', price: bottom },
      ])
    }),
    new_high_breakout: among(60, (series, scaled) => {
      const high = series.bars.high.at(-1)!
      // Compares the bar's high and not its close, so a bar that has fallen back again still
      // counts. The last bar is left out of the stretch, or it could never exceed it.
      if (high <= highestOf(series, ALL_BUT_LAST) * (1 + scaled(PRICE_MARGIN))) return []
      return atEnd(series, { confidence: 75, key: 'analysisData.detector.breakoutNewHigh', price: high })
    }),
    new_low_breakdown: among(60, (series, scaled) => {
      const low = series.bars.low.at(-1)!
      if (low >= lowestOf(series, ALL_BUT_LAST) * (1 - scaled(PRICE_MARGIN))) return []
      return atEnd(series, { confidence: 75, key: 'analysisData.detector.breakoutNewLow', price: low })
    }),
    // Has no `among`, since the family's own minimum covers it. Only upward gaps count.
    gap_breakout: ({ bars: { length, high, low, close } }, scaled) => {
      const findings: Finding[] = []
      for (let i = Math.max(1, length - GAP_BARS); i < length; i++) {
        // The empty space as a share of the previous close: from a high of 100 and a close of 99
        // to a low of 102 it is 2 / 99, about 2.02 %. Where the bars overlap it is negative and is
        // skipped.
        const size = (low[i]! - high[i - 1]!) / close[i - 1]!
        if (size <= scaled(GAP_SIZE)) continue
        const message = { key: 'analysisData.detector.breakoutGapUp', values: { pct: formatFixed(size * 100, 1) } }
        // Stays at the bar of the gap, so one call can return several findings.
        findings.push({ position: i, confidence: 70, message })
      }
      return findings
    },
    ma_breakout: among(60, (series) => {
      const average = series.indicators.averages[60]
      // `price` is the newest average, and it becomes the level in the message. If an average is
      // NaN, the comparisons that use it fail and no crossing is found.
      const [averageBefore, price] = [average.at(-2)!, lastValue(average)]
      const [closeBefore, close] = [series.bars.close.at(-2)!, lastCloseOf(series)]
      return atEndWhere(series, 70, [
        { holds: closeBefore < averageBefore && close > price, key: 'analysisData.detector.breakoutMa60Up', price },
        { holds: closeBefore > averageBefore && close < price, key: 'analysisData.detector.breakoutMa60Down', price },
      ])
    }),
    bollinger_breakout: among(20, (series) => {
      const { upper, lower } = series.indicators.bollinger
      // Asks only where the last close lies, not whether it has just crossed, so a close that
      // stays outside the band still counts.
      const [top, bottom, close] = [lastValue(upper), lastValue(lower), lastCloseOf(series)]
      return atEndWhere(series, 65, [
        { holds: close > top, key: 'analysisData.detector.breakoutBollUpper', price: top },
        { holds: close < bottom, key: 'analysisData.detector.breakoutBollLower', price: bottom },
      ])
    }),
  },
  FEWEST_BARS,
)

function among(fewestBars: number, find: PatternRule): PatternRule {
  return (series, scaled) => (series.bars.length < fewestBars ? [] : find(series, scaled))
}

function atEnd(
  { bars: { length } }: DetectorSeries,
  { confidence, key, price, type }: { confidence: number; key: string; price: number; type?: PatternType },
): Finding[] {
  // Without a type here, the record takes the one that is handed to the family.
  return [{ position: length - 1, confidence, message: { key, prices: { price } }, ...(type && { type }) }]
}

/** For a level that price can leave upwards or else downwards. */
function atEndWhere(series: DetectorSeries, confidence: number, [up, down]: [up: Exit, down: Exit]): Finding[] {
  // The upward exit is tested first, and at most one finding is returned.
  if (up.holds) return atEnd(series, { ...up, confidence, type: 'bullish' })
  return down.holds ? atEnd(series, { ...down, confidence, type: 'bearish' }) : []
}

interface Exit {
  holds: boolean
  key: string
  price: number
}

function highestOf({ bars: { length, high } }: DetectorSeries, { from, to }: Stretch): number {
  // Bar 1 has the index `length - 1`. Of 100 bars, the stretch from 60 to 6 thus covers the
  // indices 40 to 94.
  return highestIn(high, length - from, length - to)
}

function lowestOf({ bars: { length, low } }: DetectorSeries, { from, to }: Stretch): number {
  return lowestIn(low, length - from, length - to)
}

function lastCloseOf({ bars }: DetectorSeries): number {
  return bars.close[bars.length - 1]!
}

function isBusy({ bars: { length, volume }, meanVolume }: DetectorSeries, ratio: number): boolean {
  // The mean includes this bar, which lifts its own threshold: after 19 bars of 100, a ratio of
  // 1.2 needs a volume of about 121.3 and not 120.
  return volume[length - 1]! > meanVolume * ratio
}
