// Each rule is written once, for a top (side 1, bearish). With side -1 it finds the bullish form at a bottom.
import type {
  DowPattern123,
  DowPattern2B,
  DowSwingPoint,
  DowTrendLine,
} from '#packages/core/analysis/DowTheoryResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { firstIndexIn } from '#packages/core/indicators/series/spans.ts'
import { sideOf, toPoint } from './swings.ts'

/** How long the newest swing is watched for a false breakout. */
const OPEN_SEARCH_BARS = 40
/**
 * Counted from the breakout bar, which may itself close back behind the extreme.
 */
const FALSE_BREAKOUT_BARS = 3
/**
 * Counted from the bar after the failed breakout.
 */
const CONFIRMATION_BARS = 20

/** The 1-2-3 reversal: a trend line breaks, the retest falls short of the extreme, and the last pullback gives way. */
export function build123(line: DowTrendLine, swings: DowSwingPoint[]): DowPattern123 | undefined {
  const point1 = line.brokenAt
  // A line that still holds has no first point, and so no pattern.
  if (!point1) return undefined
  const side = line.direction === 'ascending' ? 1 : -1
  // Searches by label, so a lower high just before the break is passed over in favour of the last
  // higher high.
  const lastBeforeBreak = (label: string) => swings.findLast((swing) => swing.idx < point1.idx && swing.label === label)
  const extreme = lastBeforeBreak(side === 1 ? 'HH' : 'LL')
  const pullback = lastBeforeBreak(side === 1 ? 'HL' : 'LH')
  const retest = swings.find((swing) => swing.idx > point1.idx && sideOf(swing) === side)
  // Multiplying by `side` lets one comparison serve both forms. After a top at 16, a retest at 13
  // gives -3 and passes. A retest that reaches 16 gives 0 and ends the pattern.
  if (!extreme || !retest || side * (retest.price - extreme.price) >= 0) return undefined

  // Whichever comes first settles it: a swing that reaches the extreme again, or one on the other
  // side that passes the pullback.
  const decides = (swing: DowSwingPoint) =>
    sideOf(swing) === side ? side * (swing.price - extreme.price) >= 0 : side * (swing.price - pullback!.price) < 0
  const decision = pullback && swings.find((swing) => swing.idx > retest.idx && decides(swing))
  // Only the swing beyond the pullback confirms. If the extreme was reached again first, or there
  // is no pullback, the status stays pending.
  const isConfirmed = decision !== undefined && sideOf(decision) !== side
  return {
    kind: side === 1 ? 'bearish' : 'bullish',
    status: isConfirmed ? 'confirmed' : 'pending',
    level: 'primary',
    point1,
    point2: toPoint(retest),
    ...(isConfirmed && { point3: toPoint(decision) }),
  }
}

/** The 2B reversal: price passes a swing's extreme and at once closes back behind it. */
export function detect2B(bars: BarColumns, swings: DowSwingPoint[], swing: DowSwingPoint): DowPattern2B | undefined {
  const side = sideOf(swing)
  const extremes = side === 1 ? bars.high : bars.low
  // Stops at the last bar, so near the right edge the searches simply cover fewer bars.
  const firstBar = (from: number, to: number, holds: (index: number) => boolean) =>
    firstIndexIn(from, Math.min(to, bars.length - 1), holds)
  const closesBehind = (price: number) => (i: number) => side * (bars.close[i]! - price) < 0

  const next = swings.find((other) => other.idx > swing.idx && sideOf(other) === side)
  // Once a later swing exists on the same side, the search ends at its bar.
  const searchEnd = next?.idx ?? swing.idx + OPEN_SEARCH_BARS
  // Touching the old extreme is not enough; the high or low must pass it.
  const breakout = firstBar(swing.idx + 1, searchEnd, (i) => side * (extremes[i]! - swing.price) > 0)
  if (breakout === undefined) return undefined
  const failure = firstBar(breakout, breakout + FALSE_BREAKOUT_BARS, closesBehind(swing.price))
  if (failure === undefined) return undefined

  const pullbackBefore = (index: number) => swings.findLast((other) => other.idx < index && sideOf(other) !== side)
  // The first swing may have no opposite swing before it. The pullback between it and the breakout
  // is used then.
  const pullback = pullbackBefore(swing.idx) ?? pullbackBefore(breakout)
  // Confirmed by a close beyond the pullback. After a low of 0 and a top of 8, a false breakout
  // above 8 needs a close below 0.
  const confirmIdx = pullback && firstBar(failure + 1, failure + CONFIRMATION_BARS, closesBehind(pullback.price))
  const isConfirmed = confirmIdx !== undefined
  return {
    kind: side === 1 ? 'bearish' : 'bullish',
    status: isConfirmed ? 'confirmed' : 'pending',
    level: 'primary',
    falseBreakoutIdx: breakout,
    falseBreakoutTime: bars.time[breakout]!,
    falseBreakoutPrice: extremes[breakout]!,
    priorExtremePrice: swing.price,
    ...(isConfirmed && { confirmIdx, confirmTime: bars.time[confirmIdx]!, confirmPrice: bars.close[confirmIdx]! }),
  }
}
