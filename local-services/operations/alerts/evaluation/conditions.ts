// The kinds of condition. None keeps state: the markets are a function of time, so each can be asked about any moment.
import { detectDivergences } from '#analysis/divergence/detectDivergences.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { CrossConfig, ValueOperator } from '#packages/core/alerts/Alert.ts'
import { divergenceKindOf, type AlertTimeframe, type DivergenceKind } from '#packages/core/alerts/alertIndicators.ts'
import { normalizeDivergenceConfig } from '#packages/core/analysis/divergence.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import { changeBasisPrice } from '#packages/core/quotes/quoteChange.ts'
import { HISTORY_BARS, type ClosedBars, type Feed, type Line } from './Feed.ts'

/** "happens" holds at this check only and is a new event each time. "unknown" means too few bars. */
export type Verdict = 'no' | 'holds' | 'happens' | 'unknown'

export interface Condition {
  /** Absent for a condition on the quote. */
  timeframe?: AlertTimeframe
  /** It may hit at the rule's first check. */
  hitsAtOnce: boolean
  /** `sinceMs` is the time of the check before. */
  judge(feed: Feed, atMs: number, sinceMs: number): Verdict
  /** Returns the value that is reported when the condition is hit. */
  read(feed: Feed, atMs: number): number
  /** Each trading day has a reading of its own. */
  isOfDay?: boolean
  /** For a condition on the quote: whether the reading is below (−1), at (0) or above (1) its level. */
  sideOf?: (feed: Feed, quote: MarketQuote) => number
}

const QUOTE_READINGS = {
  price: (_: Feed, quote: MarketQuote) => quote.last,
  volume: (_: Feed, quote: MarketQuote) => quote.volume,
  change: ({ instrument }: Feed, { last, previousClose, previousSettlement }: MarketQuote) => {
    const basis = changeBasisPrice(instrument, previousClose, previousSettlement) ?? NaN
    return ((last - basis) / basis) * 100
  },
}

export type QuoteReading = keyof typeof QUOTE_READINGS

/** Each trading day's change is a new reading: it may begin beyond the level at which the day before has ended. */
export function quoteCondition(reading: QuoteReading, operator: ValueOperator, level: number): Condition {
  const isOfDay = reading === 'change'
  const exact = QUOTE_READINGS[reading]
  const rounded = roundedPercentFor([level])
  const read = isOfDay ? (feed: Feed, quote: MarketQuote) => rounded(exact(feed, quote)) : exact
  return {
    isOfDay,
    hitsAtOnce: hitsAtOnce(operator),
    judge(feed, atMs, sinceMs) {
      const before = operator === 'crossing' ? read(feed, feed.quoteAt(sinceMs)) - level : NaN
      const verdict = compare(operator, read(feed, feed.quoteAt(atMs)) - level, before)
      const isNewReading = verdict === 'holds' && isOfDay && feed.hasNewDay(atMs, sinceMs)
      return isNewReading ? 'happens' : verdict
    },
    read: (feed, atMs) => read(feed, feed.quoteAt(atMs)),
    sideOf: (feed, quote) => Math.sign(read(feed, quote) - level),
  }
}

/** Compares a line with a level, or the close with the line. */
export function lineCondition(
  timeframe: AlertTimeframe,
  line: Line,
  operator: ValueOperator,
  level: number | 'close',
): Condition {
  const distanceAt = (bars: ClosedBars, index: number) => {
    const value = bars.line(line)[index] ?? NaN
    return level === 'close' ? bars.columns.close[index]! - value : value - level
  }
  return onClosedBars(timeframe, {
    hitsAtOnce: hitsAtOnce(operator),
    judge: (bars, index, isNew) =>
      compare(operator, distanceAt(bars, index), isNew ? distanceAt(bars, index - 1) : NaN),
    column: level === 'close' ? undefined : line,
  })
}

export function crossCondition(
  timeframe: AlertTimeframe,
  [fast, slow]: [Line, Line],
  direction: CrossConfig['direction'],
): Condition {
  const gapAt = (bars: ClosedBars, index: number) => bars.line(fast)[index]! - bars.line(slow)[index]!
  return onClosedBars(timeframe, {
    judge(bars, index, isNew) {
      const gap = gapAt(bars, index)
      if (Number.isNaN(gap)) return 'unknown'
      if (!isNew) return 'no'
      const before = gapAt(bars, index - 1)
      const crossed = before <= 0 && gap > 0 ? 'golden' : before >= 0 && gap < 0 ? 'death' : undefined
      return crossed && (direction === 'both' || direction === crossed) ? 'happens' : 'no'
    },
  })
}

export function divergenceCondition(
  timeframe: AlertTimeframe,
  line: Line,
  kinds: DivergenceKind[],
  pivotWindow: number | undefined,
): Condition {
  const config = normalizeDivergenceConfig({ enabledIndicatorTypes: [line.type], pivotWindow })
  /** The confirmed records that a chart shows when the bar at `index` is its last. */
  const confirmedAt = (bars: ClosedBars, index: number) => {
    const start = Math.max(0, index + 1 - HISTORY_BARS)
    const indicatorValues = { [line.type]: { [line.name]: bars.line(line).subarray(start, index + 1) } }
    return detectDivergences({ config, candles: sliceBars(bars.columns, start, index + 1), indicatorValues })
      .records.filter((record) => record.confirmation === 'confirmed' && kinds.includes(divergenceKindOf(record)))
      .map(({ endIndex, direction }) => ({ end: start + endIndex, direction }))
  }
  // The indicator's pivot may lie a window and one bar after the price's, and then needs a window of its own.
  const latestDelay = 2 * config.pivotWindow + 1
  const isFirstConfirmedAt = (bars: ClosedBars, index: number) =>
    confirmedAt(bars, index).some(({ end, direction }) => {
      if (index > end + latestDelay) return false
      for (let earlier = index - 1; earlier >= end + config.pivotWindow; earlier--) {
        if (confirmedAt(bars, earlier).some((seen) => seen.end === end && seen.direction === direction)) return false
      }
      return true
    })
  return onClosedBars(timeframe, {
    judge(bars, index, isNew) {
      if (Number.isNaN(bars.line(line)[index] ?? NaN)) return 'unknown'
      return isNew && isFirstConfirmedAt(bars, index) ? 'happens' : 'no'
    },
  })
}

interface BarTest {
  hitsAtOnce?: boolean
  /** `isNew` says that the bar has closed since the check before. */
  judge(bars: ClosedBars, index: number, isNew: boolean): Verdict
  /** The line whose value a hit reports, in place of the close. */
  column?: Line
}

function onClosedBars(timeframe: AlertTimeframe, test: BarTest): Condition {
  return {
    timeframe,
    hitsAtOnce: test.hitsAtOnce ?? false,
    judge(feed, atMs, sinceMs) {
      const bars = feed.closedBars(timeframe, atMs)
      const index = bars.indexAt(atMs)
      return test.judge(bars, index, bars.endsMs[index]! > sinceMs)
    },
    read(feed, atMs) {
      const bars = feed.closedBars(timeframe, atMs)
      return (test.column ? bars.line(test.column) : bars.columns.close)[bars.indexAt(atMs)]!
    },
  }
}

function hitsAtOnce(operator: ValueOperator): boolean {
  return operator === 'greater_than' || operator === 'less_than'
}

/** `distance` is the reading less its level, and `before` the same at the check before. */
function compare(operator: ValueOperator, distance: number, before: number): Verdict {
  if (Number.isNaN(distance)) return 'unknown'
  switch (operator) {
    case 'crossing_up':
      return distance >= 0 ? 'holds' : 'no'
    case 'crossing_down':
      return distance <= 0 ? 'holds' : 'no'
    case 'greater_than':
      return distance > 0 ? 'holds' : 'no'
    case 'less_than':
      return distance < 0 ? 'holds' : 'no'
    case 'crossing':
      return (before < 0 && distance >= 0) || (before > 0 && distance <= 0) ? 'happens' : 'no'
  }
}
