import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { LEAGUE_MOVING_SHARE } from '#packages/core/training/officialRules.ts'
import { LEAGUE_TIERS, type LeagueResult, type LeagueTier, type LeagueZone } from '#packages/core/wire/drillHub.ts'
import { compareResults } from './PeriodResult.ts'
import { lastDayOf, type Period } from './periods.ts'
import type { Board, Standings } from './Standings.ts'

const WEEK_KIND = 'drillLeagueWeek'

export interface LeagueMember {
  userId: string
  points: number
  /** Days with a trade. */
  days: number
}

/** Everybody who has traded in a week, in the order of their places. */
export interface LeagueGroup {
  members: readonly LeagueMember[]
  /** So many move up, and as many down. */
  movingCount: number
}

/**
 * A day with a trade gives one point, and one more for each member who stands below on that day. Equal points go by the
 * week's results.
 */
export function leagueOf(
  standings: Standings,
  { results }: Board,
  week: Period,
  isMember: (userId: string) => boolean,
) {
  const members = new Map<string, LeagueMember>()
  for (let day = week.firstDay; day <= lastDayOf(week); day++) {
    const traded = standings.resultsOf(day).filter(({ trades, userId }) => trades > 0 && isMember(userId))
    for (const [index, { userId }] of traded.sort(compareResults).entries()) {
      const { points, days } = members.get(userId) ?? { points: 0, days: 0 }
      members.set(userId, { userId, points: points + traded.length - index, days: days + 1 })
    }
  }
  const inOrder = [...members.values()].sort(
    (a, b) => b.points - a.points || compareResults(results.get(a.userId)!, results.get(b.userId)!),
  )
  return { members: inOrder, movingCount: Math.floor(inOrder.length * LEAGUE_MOVING_SHARE) }
}

/** Nothing lies above the highest tier, nor below the lowest one. */
export function zoneOf({ members, movingCount }: LeagueGroup, rank: number, tier: LeagueTier): LeagueZone {
  if (rank <= movingCount) return tier === LEAGUE_TIERS.at(-1) ? 'stay' : 'promote'
  return rank > members.length - movingCount && tier !== LEAGUE_TIERS[0] ? 'demote' : 'stay'
}

/** A player's weeks, the oldest first. */
export function leagueWeeksOf(docs: Documents): (LeagueResult & { settledAt: number })[] {
  const weeks = docs.list<LeagueResult>(WEEK_KIND).map(({ body, at }) => ({ ...body, settledAt: at }))
  // Those of another account that this one has taken over were written last.
  return weeks.sort((a, b) => (a.weekKey < b.weekKey ? -1 : 1))
}

/** Everybody begins with the first tier. */
export function tierOf(docs: Documents): LeagueTier {
  return newestWeekOf(docs)?.tierAfter ?? LEAGUE_TIERS[0]
}

function newestWeekOf(docs: Documents): LeagueResult | undefined {
  const newest = docs.keys(WEEK_KIND).sort().at(-1)
  return newest === undefined ? undefined : docs.get<LeagueResult>(WEEK_KIND, newest)?.body
}

/** Whoever takes over another account keeps the higher of both tiers. Call it before the documents of `from` move. */
export function keepHigherTier(from: Documents, to: Documents): void {
  const [other, own] = [newestWeekOf(from), newestWeekOf(to)]
  if (!other || !own) return
  const tier = [tierOf(from), tierOf(to)].sort((a, b) => LEAGUE_TIERS.indexOf(b) - LEAGUE_TIERS.indexOf(a))[0]!
  // The newest week of all will tell the tier.
  const [docs, newest] = other.weekKey > own.weekKey ? [from, other] : [to, own]
  if (newest.tierAfter === tier) return
  docs.put<LeagueResult>(WEEK_KIND, newest.weekKey, { ...newest, result: 'stay', tierBefore: tier, tierAfter: tier })
}

/** Writes down how a player's week has ended. Without a zone, the player has left the boards. */
export function settleLeagueWeek(
  docs: Documents,
  { weekKey, rank, size, zone }: Pick<LeagueResult, 'weekKey' | 'rank' | 'size'> & { zone?: LeagueZone },
): LeagueResult {
  const tierBefore = tierOf(docs)
  const step = zone === 'promote' ? 1 : zone === 'demote' ? -1 : 0
  const tierAfter = LEAGUE_TIERS[LEAGUE_TIERS.indexOf(tierBefore) + step] ?? tierBefore
  const moved = tierAfter === tierBefore ? 'stay' : step > 0 ? 'up' : 'down'
  const result = zone ? moved : 'excluded'
  return docs.put<LeagueResult>(WEEK_KIND, weekKey, { weekKey, result, tierBefore, tierAfter, rank, size }).body
}
