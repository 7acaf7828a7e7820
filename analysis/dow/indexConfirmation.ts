/*
 * Compares the trend of the analysed bars with that of a reference index. The index is first cut
 * at the last analysed time, and both its trend and the correlation are read from that cut series,
 * so later bars have no influence. The status depends on the two trends alone; the correlation is
 * reported beside it.
 */
import type { DowIndexConfirmation, DowTheoryContext, DowTrend } from '#packages/core/analysis/DowTheoryResult.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { meanIn } from '#packages/core/indicators/series/spans.ts'
import { meanOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

const TREND_AVERAGE_BARS = 60
/** The index has a trend when it closes further than this share from its average. */
const TREND_BANDWIDTH = 0.02
const CORRELATION_BARS = 60
const MIN_COMMON_BARS = 10

/** Returns nothing when no reference index was asked for. */
export function computeIndexConfirmation(
  bars: BarColumns,
  targetTrend: DowTrend,
  { refIndexSymbol, refIndexCandles, refIndexUnavailable }: DowTheoryContext,
): DowIndexConfirmation | undefined {
  const unavailable: DowIndexConfirmation = {
    refIndexSymbol: '',
    targetTrend,
    refTrend: 'choppy',
    status: 'unavailable',
    correlationCoef: 0,
  }
  // Checked before the symbol and the candles, so a failed index is reported even when neither is
  // there.
  if (refIndexUnavailable) return unavailable
  if (!refIndexSymbol || !refIndexCandles?.length) return undefined

  const lastTime = bars.time[bars.length - 1]!
  const lastKnown = lastIndexWhere(refIndexCandles.length, (i) => refIndexCandles.time[i]! <= lastTime)
  // A replay may stand before the index began.
  if (lastKnown < 0) return unavailable
  const reference = sliceBars(refIndexCandles, 0, lastKnown + 1)
  const refTrend = trendOf(reference)
  const verdict = targetTrend === refTrend ? 'confirmed' : 'diverge'
  // Two choppy trends are equal, but they confirm nothing, so this check overrides the verdict.
  const status = targetTrend === 'choppy' || refTrend === 'choppy' ? 'neutral' : verdict
  return { refIndexSymbol, targetTrend, refTrend, status, correlationCoef: correlateLogReturns(bars, reference) }
}

function trendOf({ close, length }: BarColumns): DowTrend {
  // With an average of 100, a close of 103 gives 0.03 and reads as up, while 101 gives 0.01 and
  // reads as choppy.
  const distance = close[length - 1]! / meanIn(close, length - TREND_AVERAGE_BARS, length - 1) - 1
  if (distance > TREND_BANDWIDTH) return 'up'
  return distance < -TREND_BANDWIDTH ? 'down' : 'choppy'
}

/** Pearson's coefficient over the newest times at which both series have a bar. */
function correlateLogReturns(target: BarColumns, reference: BarColumns): number {
  // Pairs of closes, newest first.
  const common: [own: number, other: number][] = []
  for (let i = target.length - 1, j = reference.length - 1; i >= 0 && common.length < CORRELATION_BARS; i--) {
    // Both series must be ordered by time. `j` only moves back, so the two are walked once, and
    // bars that only one of them has are passed over.
    while (j >= 0 && reference.time[j]! > target.time[i]!) j--
    if (reference.time[j] === target.time[i] && target.close[i]! > 0)
      common.push([target.close[i]!, reference.close[j]!])
  }
  if (common.length < MIN_COMMON_BARS) return 0

  const returns = common
    .slice(1)
    .map(([own, other], i) => ({ own: Math.log(common[i]![0] / own), other: Math.log(common[i]![1] / other) }))
    .filter(({ own, other }) => Number.isFinite(own + other))
  const own = centered(returns.map((pair) => pair.own))
  const other = centered(returns.map((pair) => pair.other))
  const spread = Math.sqrt(dot(own, own) * dot(other, other))
  // A series without any variation has no correlation, so it gives 0 instead of a division by
  // zero. The clamp removes rounding beyond 1.
  return spread > 0 ? clamp(dot(own, other) / spread, -1, 1) : 0
}

function centered(values: number[]): number[] {
  const mean = meanOf(values)
  return values.map((value) => value - mean)
}

function dot(a: number[], b: number[]): number {
  return a.reduce((sum, value, i) => sum + value * b[i]!, 0)
}
