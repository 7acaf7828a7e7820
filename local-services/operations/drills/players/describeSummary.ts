/*
 * Builds what a player sees of one day: their place on its board, the streak, the league, the
 * honours and whatever is news. News is not queued; it is the difference between what the player
 * has now and the markers in their documents. `markSeen` writes those markers and
 * `describeSummary` compares against them, so both have to build the same key for the same item.
 */
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import { describeOwnPlace } from '#local-services/operations/drills/official/describeBoard.ts'
import { leagueStandingOf } from '#local-services/operations/drills/official/describeLeague.ts'
import { describeToday } from '#local-services/operations/drills/official/describeToday.ts'
import { leagueWeeksOf } from '#local-services/operations/drills/official/leagues.ts'
import { periodOf } from '#local-services/operations/drills/official/periods.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { DrillSummary } from '#packages/core/wire/drillHub.ts'
import type { Visitor } from './Visitor.ts'

const SEEN_KIND = 'drillSeen'

/** The questions of `day` must have been prepared. */
export function describeSummary(drills: Drills, user: Visitor, day: Day): DrillSummary {
  const { records, standings } = drills
  const { userId, docs } = user
  const board = standings.boardOf(periodOf('day', day))
  const place = describeOwnPlace(drills, user, board)
  const { rank, joinBoard, equityReturn, durationMs, boardName, gapToNext, gapToPodium } = place
  const total = board.ranked.length
  const { honors, rewards, streak } = records.of(userId)
  // A missing marker has no body and so counts as new. Honours store their `lastAt`: one seen at
  // 100 and earned again at 200 is news again. Rewards and league weeks store true and are news
  // until they are marked.
  const isNew = (name: string, at: unknown = true) => docs.get(SEEN_KIND, name)?.body !== at
  // `percentBeaten` leaves the player out of the count: third of five is ahead of 2 of the 4
  // others, so 0.5. Alone on the board it is null, which also avoids a division by zero.
  return {
    today: describeToday(drills, user, day),
    hasProfileName: boardName !== null,
    boardName,
    day: {
      days: place.days ?? 0,
      durationMs,
      rank,
      total,
      trades: place.stats?.trades ?? 0,
      equityReturn,
      joinBoard,
      percentBeaten: rank !== null && total > 1 ? (total - rank) / (total - 1) : null,
      gapToNext,
      gapToPodium,
    },
    streak,
    league: leagueStandingOf(drills, user),
    honors,
    newHonors: honors.filter(({ key, count, lastAt }) => count > 0 && isNew(`honor:${key}`, lastAt)),
    newRewards: rewards.filter(({ id }) => isNew(`reward:${id}`)),
    newLeagueResults: leagueWeeksOf(docs)
      .filter(({ weekKey }) => isNew(`week:${weekKey}`))
      .map(({ settledAt: _settledAt, ...result }) => result),
  }
}

export interface SeenNews {
  honorKeys: readonly string[]
  rewardIds: readonly string[]
  leagueWeeks: readonly string[]
}

/** From now on, the summary leaves these out. An honour is new again when it is earned again. */
export function markSeen({ records }: Drills, { userId, docs }: Visitor, seen: SeenNews): void {
  const { honors, rewards } = records.of(userId)
  // Goes through what the player really has, so requested keys that match nothing leave no marker
  // behind.
  for (const { key, lastAt } of honors) {
    if (seen.honorKeys.includes(key)) docs.put(SEEN_KIND, `honor:${key}`, lastAt)
  }
  for (const { id } of rewards) if (seen.rewardIds.includes(id)) docs.put(SEEN_KIND, `reward:${id}`, true)
  for (const { weekKey } of leagueWeeksOf(docs)) {
    if (seen.leagueWeeks.includes(weekKey)) docs.put(SEEN_KIND, `week:${weekKey}`, true)
  }
}
