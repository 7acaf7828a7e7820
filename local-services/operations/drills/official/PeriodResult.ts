import { joinPaths, type AccountPath } from '#local-services/operations/drills/AccountPath.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { MAX_RANKED_DRAWDOWN } from '#packages/core/training/officialRules.ts'
import type { BoardPeriod, ExcludedReason, PeriodTradeStats } from '#packages/core/wire/drillHub.ts'

const RETURN_DECIMALS = 10

/** What a player has done in a day, a week or a month on the days' questions. */
export interface PeriodResult {
  userId: string
  path: AccountPath
  trades: number
  /** The sum of their returns. */
  tradeReturns: number
  /** Days with a result. */
  days: number
  durationMs: number
  finishedAt: number
  /** Of a single day: which of its attempts counts. */
  attemptNo?: number
}

/** The result of two stretches of days, the earlier first. */
export function joinResults(earlier: PeriodResult, later: PeriodResult): PeriodResult {
  return {
    userId: earlier.userId,
    path: joinPaths(earlier.path, later.path),
    trades: earlier.trades + later.trades,
    tradeReturns: earlier.tradeReturns + later.tradeReturns,
    days: earlier.days + later.days,
    durationMs: earlier.durationMs + later.durationMs,
    finishedAt: later.finishedAt,
  }
}

/** The order of every board: by return, then by the time needed, then by who finished first. */
export function compareResults(a: PeriodResult, b: PeriodResult): number {
  return returnOf(b) - returnOf(a) || a.durationMs - b.durationMs || a.finishedAt - b.finishedAt
}

/** Rounded, so that equal returns are equal. */
export function returnOf({ path }: Pick<PeriodResult, 'path'>): number {
  return roundTo(path.value - 1, RETURN_DECIMALS)
}

/** Why a result has no place, whoever its player is. */
export function excludedReasonOf({ trades, path }: PeriodResult, period: BoardPeriod): ExcludedReason | null {
  if (trades === 0) return 'no_trade'
  return period !== 'day' && path.drawdown > MAX_RANKED_DRAWDOWN ? 'drawdown' : null
}

export function tradeStatsOf({ trades, tradeReturns, path }: PeriodResult): PeriodTradeStats {
  return { trades, avgTradeReturn: trades > 0 ? tradeReturns / trades : 0, maxDrawdown: path.drawdown }
}
