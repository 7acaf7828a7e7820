/*
 * Computes a player's training statistics from the stored results on each request. The scope picks
 * official questions, personal ones or both, and the session lists use the same test. A reset
 * deletes no results: it writes a marker, and its time is compared with the end of each personal
 * question and also decides whether this month's reset is used up.
 */
import { Failure } from '#local-services/operations/api/failures.ts'
import { countedResults } from '#local-services/operations/drills/DrillResults.ts'
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import { returnOf } from '#local-services/operations/drills/official/PeriodResult.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone, STATS_RESETS_A_MONTH } from '#packages/core/training/officialRules.ts'
import type { TrainingStats } from '#packages/core/wire/drillHub.ts'
import type { Visitor } from './Visitor.ts'

const RESET = ['drillStatsReset', 'me'] as const

export const DRILL_SCOPES = ['all', 'official', 'personal'] as const
export type DrillScope = (typeof DRILL_SCOPES)[number]

/**
 * A question is official when `official` is present. For 'personal' both sides of the comparison
 * have to be false, so a result without `official` passes.
 */
export function isInScope({ official }: { official?: unknown }, scope: DrillScope): boolean {
  return scope === 'all' || (official !== undefined) === (scope === 'official')
}

/** A reset only concerns personal questions. */
export function describeStats(
  drills: Drills,
  { userId, docs }: Visitor,
  scope: DrillScope,
  now: number,
): TrainingStats {
  const resetAt = docs.get(...RESET)?.at
  // The reset time applies in scope 'all' too: older personal questions drop out there while
  // official ones stay. Without a reset, -Infinity lets everything through.
  const results = countedResults(drills.records.resultsOf(userId)).filter(
    (result) => isInScope(result, scope) && (result.official !== undefined || result.endedAt > (resetAt ?? -Infinity)),
  )
  const trades = results.flatMap((result) => result.trades)
  const returns = trades.map(({ returnRate }) => returnRate)
  const days = new Set(results.map(({ endedAt }) => dayOf(endedAt)))
  // Without any trades the averages are null, not 0. Returns of 0.1, 0 and -0.05 give a win rate
  // of 1/3, as a flat trade is no win. Trades without `realizedR` are left out of `avgR` instead
  // of lowering it.
  return {
    stats: {
      questions: results.length,
      avgQuestionReturn: mean(results.map(returnOf)) ?? 0,
      trades: trades.length,
      winRate: mean(returns.map((rate) => Number(rate > 0))),
      avgReturn: mean(returns),
      avgR: mean(trades.flatMap(({ realizedR }) => realizedR ?? [])),
      practiceDays: days.size,
      ...(scope === 'personal' && resetAt !== undefined && { resetAt }),
    },
    questionCurve: results.map((result) => ({ time: result.endedAt, equityReturn: returnOf(result) })),
    ...(scope === 'personal' && { resetCards: resetCardsAt(resetAt, now) }),
  }
}

/** Lets the personal statistics begin anew. Sessions, honours and boards stay as they are. */
export function resetStats(drills: Drills, user: Visitor, now: number): TrainingStats {
  const { docs } = user
  // Has to come before the write, which renews the time that is checked here.
  if (resetCardsAt(docs.get(...RESET)?.at, now).remaining === 0) throw new Failure('drill_reset_used')
  docs.put(...RESET, true)
  return describeStats(drills, user, 'personal', now)
}

function resetCardsAt(resetAt: number | undefined, now: number): NonNullable<TrainingStats['resetCards']> {
  // Compares calendar months in the edition's time zone, so a reset on the 31st no longer counts
  // on the 1st.
  const monthOf = (time: number) => periodStartDay(dayOf(time), '1mo')
  const isUsed = resetAt !== undefined && monthOf(resetAt) === monthOf(now)
  return { remaining: isUsed ? 0 : STATS_RESETS_A_MONTH, limit: STATS_RESETS_A_MONTH }
}

function dayOf(time: number) {
  return zonedDay(time, drillEditionTimeZone())
}

function mean(values: readonly number[]): number | null {
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : null
}
