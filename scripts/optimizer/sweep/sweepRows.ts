import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import type { ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'

/** Sharpe ratios closer than this are equal. */
const SCORE_TOLERANCE = 1e-9
/** It reads as 100.00%. A debt makes it larger. */
const LEAST_RUINOUS_DRAWDOWN_PCT = 99.995
const MAX_HISTOGRAM_BUCKETS = 10

export type SweepSortKey = 'totalReturnPct' | 'winRate' | 'maxDrawdownPct' | 'sharpeRatio' | 'totalTrades'

export interface SweepRow extends Pick<BacktestStatistics, SweepSortKey> {
  params: ParamValues
}

type Scored = Pick<SweepRow, 'sharpeRatio' | 'maxDrawdownPct'>

export function sweepRowOf(params: ParamValues, metrics: BacktestStatistics): SweepRow {
  const { totalReturnPct, winRate, maxDrawdownPct, sharpeRatio, totalTrades } = metrics
  return { params, totalReturnPct, winRate, maxDrawdownPct, sharpeRatio, totalTrades }
}

/** Nothing was left at some time, from where a real account could not have traded on. */
export function isCapitalLost({ maxDrawdownPct }: Pick<SweepRow, 'maxDrawdownPct'>): boolean {
  return maxDrawdownPct >= LEAST_RUINOUS_DRAWDOWN_PCT
}

/** The Sharpe ratio says nothing of a run without a trade, nor of one that went on after a ruin. */
export function mayWin(run: Pick<SweepRow, 'totalTrades' | 'maxDrawdownPct'>): boolean {
  return run.totalTrades > 0 && !isCapitalLost(run)
}

/** Between two runs that may win: the higher Sharpe ratio wins, and then the smaller drawdown. */
export function isBetterRun(run: Scored, other: Scored): boolean {
  const lead = run.sharpeRatio - other.sharpeRatio
  return Math.abs(lead) > SCORE_TOLERANCE ? lead > 0 : run.maxDrawdownPct < other.maxDrawdownPct
}

export function pickBestRow(rows: readonly SweepRow[]): SweepRow | undefined {
  return rows
    .filter(mayWin)
    .reduce<SweepRow | undefined>((best, row) => (!best || isBetterRun(row, best) ? row : best), undefined)
}

/** Of rows that are equal in the column, the better one comes first. Those that lost their capital are the last. */
export function sortRows(rows: readonly SweepRow[], key: SweepSortKey, isAscending: boolean): SweepRow[] {
  const direction = isAscending ? 1 : -1
  return [...rows].sort(
    (a, b) =>
      Number(isCapitalLost(a)) - Number(isCapitalLost(b)) ||
      direction * (a[key] - b[key]) ||
      b.sharpeRatio - a.sharpeRatio ||
      a.maxDrawdownPct - b.maxDrawdownPct,
  )
}

/** For at least one row. Returns are percentages. */
export function buildReturnHistogram(rows: readonly Pick<SweepRow, 'totalReturnPct'>[]) {
  const returns = rows.map((row) => row.totalReturnPct)
  const [lowest, highest] = [Math.min(...returns), Math.max(...returns)]
  const length = Math.min(MAX_HISTOGRAM_BUCKETS, rows.length)
  const width = (highest - lowest) / length || 1
  // When all returns are equal the width is made up, and must not carry a small loss into the colour of a gain.
  const middleOf = (index: number) => Math.min(lowest + width * (index + 0.5), highest)
  const buckets = Array.from({ length }, (_, index) => ({ count: 0, isPositive: middleOf(index) >= 0 }))
  for (const value of returns) buckets[Math.min(Math.floor((value - lowest) / width), length - 1)]!.count++
  return { lowest, highest, buckets }
}
