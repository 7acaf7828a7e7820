/*
 * Describes the league of the present week, in full for its members' page and in short as a
 * standing. Both views derive the group anew from the week's board, so it shifts with the results,
 * while tiers and past weeks come from each player's own documents. Whoever is not in the group
 * this week keeps the tier and history of earlier weeks.
 */
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import type { Visitor } from '#local-services/operations/drills/players/Visitor.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { LEAGUE_TIERS, type LeaguePage, type LeagueStanding } from '#packages/core/wire/drillHub.ts'
import { leagueOf, leagueWeeksOf, tierOf, zoneOf, type LeagueGroup } from './leagues.ts'
import { lastDayOf, periodOf, seasonOf } from './periods.ts'

type DocumentsOf = (owner: string) => Documents

/** This week's league as its members see it. */
export function describeLeague(drills: Drills, { userId, docs }: Visitor, documentsOf: DocumentsOf): LeaguePage {
  const { calendar, profiles } = drills
  const week = periodOf('week', calendar.today)
  const group = presentGroup(drills)
  const isMember = group.members.some((member) => member.userId === userId)
  const weeks = leagueWeeksOf(docs)
  const season = seasonOf(week.firstDay)
  // Takes the internal time of settling out of the answer. Without a past week only that field
  // exists, so lastResult is empty, and the check for weekKey further down turns it into null.
  const { settledAt: _settledAt, ...lastResult } = weeks.at(-1) ?? { settledAt: 0 }
  const tier = weeks.length > 0 || isMember ? tierOf(docs) : null
  // Both sides of each week count, so a tier that was held and lost again within the season is
  // still found.
  const tiersOfSeason = weeks
    .filter(({ weekKey }) => seasonOf(dayOfDateKey(weekKey)).key === season.key)
    .flatMap(({ tierBefore, tierAfter }) => [tierBefore, tierAfter])
  // A null tier has the index -1. If there is nothing else, the maximum is -1 too, which names no
  // tier and gives null.
  const best = Math.max(...[tier, ...tiersOfSeason].map((each) => LEAGUE_TIERS.indexOf(each!)))
  return {
    tier,
    seasonBestTier: LEAGUE_TIERS[best] ?? null,
    season,
    week: { endsAt: calendar.startOf(lastDayOf(week) + 1) },
    group: isMember
      ? {
          members: group.members.map((member, index) => ({
            ...profiles.nameOf(profiles.playerOf(member.userId)!),
            rank: index + 1,
            tier: tierOf(documentsOf(member.userId)),
            points: member.points,
            days: member.days,
            isMe: member.userId === userId,
          })),
          promoteCount: group.movingCount,
          demoteCount: group.movingCount,
          size: group.members.length,
        }
      : null,
    lastResult: 'weekKey' in lastResult ? lastResult : null,
  }
}

/** Null for somebody who has never been in a league. */
export function leagueStandingOf(drills: Drills, { userId, docs }: Visitor): LeagueStanding | null {
  const group = presentGroup(drills)
  const index = group.members.findIndex((member) => member.userId === userId)
  // Not playing this week is no loss of the tier: with a past week it is returned without rank,
  // size or zone.
  if (index < 0) {
    const hasTier = leagueWeeksOf(docs).length > 0
    return hasTier ? { tier: tierOf(docs), groupRank: null, groupSize: null, zone: null, points: 0 } : null
  }
  const tier = tierOf(docs)
  return {
    tier,
    groupRank: index + 1,
    groupSize: group.members.length,
    zone: zoneOf(group, index + 1, tier),
    points: group.members[index]!.points,
  }
}

function presentGroup({ calendar, profiles, standings }: Drills): LeagueGroup {
  const week = periodOf('week', calendar.today)
  // The predicate lets the league tell who still takes part in the boards from who has left.
  return leagueOf(standings, standings.boardOf(week), week, (userId) => profiles.isOnBoards(userId))
}
