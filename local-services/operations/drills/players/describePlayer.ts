/*
 * Describes players to whoever looks at them: one player's page, and the list of those a user
 * follows. Both join the player's public name with results, boards and league weeks that are kept
 * elsewhere. `describePlayer` decides by the player's switches, and by whether the visitor is that
 * player, what is left out; `periodsOf` adds the standings for it. `describeFollows` pages through
 * the list with a cursor counted from its old end.
 */
import { countedResults } from '#local-services/operations/drills/DrillResults.ts'
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import { describeOwnPlace } from '#local-services/operations/drills/official/describeBoard.ts'
import { leagueWeeksOf, tierOf } from '#local-services/operations/drills/official/leagues.ts'
import { returnOf } from '#local-services/operations/drills/official/PeriodResult.ts'
import { periodOf } from '#local-services/operations/drills/official/periods.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import {
  BOARD_PERIODS,
  type DrillUserPage,
  type FollowsPage,
  type OfficialPeriodResult,
} from '#packages/core/wire/drillHub.ts'
import { describeStats } from './describeStats.ts'
import type { Player } from './DrillProfiles.ts'
import { styleTagsOf } from './styleTags.ts'
import type { Visitor } from './Visitor.ts'

const FOLLOWS_PER_PAGE = 50

/** A player's page, as far as the player shows it to this visitor. */
export function describePlayer(
  drills: Drills,
  visitor: Visitor | undefined,
  player: Player,
  { docs, now }: { docs: Documents; now: number },
): DrillUserPage {
  const { follows, profiles, records } = drills
  // This is the player's id, so `docs` must be the player's documents too, not the visitor's.
  const { userId, bio = '', joinBoard, showTrades, showSymbols } = player
  const isSelf = visitor?.userId === userId
  // Players see their own trades even when they hide them from others. The page still reports the
  // switch itself, unchanged.
  const showsTrades = showTrades || isSelf
  const { honors } = records.of(userId)
  return {
    ...profiles.nameOf(player),
    bio,
    isSelf,
    joinBoard,
    showTrades,
    showSymbols,
    official: { periods: joinBoard || isSelf ? periodsOf(drills, { userId, docs }, showsTrades) : [] },
    trainingPersonal: showsTrades ? describeStats(drills, { userId, docs }, 'personal', now) : null,
    trainingOfficial: showsTrades ? describeStats(drills, { userId, docs }, 'official', now) : null,
    honors: isSelf ? honors : honors.filter(({ count }) => count > 0),
    styleTags: showsTrades ? styleTagsOf(countedResults(records.resultsOf(userId)), now) : [],
    isFollowing: visitor !== undefined && follows.followedBy(visitor.userId).has(userId),
    followerCount: follows.followersOf(userId).size,
    rewardDays: records.rewardDaysOf(userId),
    league: leagueWeeksOf(docs).length > 0 ? { tier: tierOf(docs) } : null,
  }
}

/** How the player stands in the present periods, as far as there is a result. */
function periodsOf(
  drills: Drills,
  player: { userId: string; docs: Documents },
  showsTrades: boolean,
): OfficialPeriodResult[] {
  return BOARD_PERIODS.flatMap((period): OfficialPeriodResult[] => {
    const board = drills.standings.boardOf(periodOf(period, drills.calendar.today))
    const { equityReturn, days, durationMs, rank, excludedReason, stats } = describeOwnPlace(drills, player, board)
    // An empty array makes `flatMap` drop the period, so the list can be shorter than
    // `BOARD_PERIODS`.
    if (equityReturn === null) return []
    // Return and rank stay visible when trades are hidden; the figures about trades don't.
    return [{ period, equityReturn, days, durationMs, rank, excludedReason, stats: showsTrades ? stats : null }]
  })
}

/**
 * Those whom a user follows, the newest first, with how they do on today's questions. `olderCount` says how many are left
 * after the pages before. A follow that begins or ends among those that have been shown doesn't move the rest.
 */
export function describeFollows(
  { calendar, follows, official, profiles, standings }: Drills,
  { userId }: Visitor,
  documentsOf: (owner: string) => Documents,
  olderCount: number | undefined,
): FollowsPage {
  // The set has the newest follow last, hence the reversal, on a copy. Whoever has no board name
  // drops out here, before anything is counted, so the cursor counts the same players as the pages
  // do.
  const followed = [...follows.followedBy(userId)].reverse().flatMap((id) => profiles.playerOf(id) ?? [])
  // Of 120 players the first page leaves 70. If one more is followed meanwhile, the next page
  // starts at 121 - 70 = 51, with the same player as it would have before. The lower bound holds
  // when the list has shrunk below `olderCount`.
  const start = olderCount === undefined ? 0 : Math.max(0, followed.length - olderCount)
  const shown = followed.slice(start, start + FOLLOWS_PER_PAGE)
  const leftCount = followed.length - start - shown.length
  const board = standings.boardOf(periodOf('day', calendar.today))
  const items = shown.map((player) => {
    const rank = board.ranks.get(player.userId) ?? null
    const { attempts } = official.entryOf(calendar.today, player.userId)
    // A running attempt goes before a finished one: whoever has finished the first question and
    // plays the second is active. Void attempts alone leave the status at none.
    const isPlaying = attempts.some(({ state }) => state === 'active')
    const hasFinished = attempts.some(({ state }) => state === 'locked')
    const docs = documentsOf(player.userId)
    return {
      ...profiles.nameOf(player),
      leagueTier: leagueWeeksOf(docs).length > 0 ? tierOf(docs) : null,
      todayRank: rank,
      todayReturn: rank === null ? null : returnOf(board.results.get(player.userId)!),
      todayStatus: isPlaying ? ('active' as const) : hasFinished ? ('finished' as const) : ('none' as const),
    }
  })
  // The count of those left comes back as `olderCount`; an empty cursor ends the list.
  return { items, nextCursor: leftCount > 0 ? String(leftCount) : '' }
}
