/*
 * Reads one page of a board out of an untyped answer. The field readers put an empty text, a zero
 * or null in the place of a wrong value, so a malformed answer gives an empty page. Entries pass
 * through parseEntry, which drops those without a rank, while the period given by the caller only
 * goes into the user's own place.
 */
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import type { BoardEntry, BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { countOf, nameOf, numberOrNull, placeOf, textOf } from './fields.ts'
import { parseHonors } from './honors.ts'
import { parseBoardMe, parsePeriodStats, type BoardMe } from './hubModel.ts'
import { parseRewardBoard, type RewardPlan } from './rewards.ts'

/** A part of a board, as the service sends it. */
export interface BoardPage {
  periodKey: string
  /** The periods to step to, without those in which nobody has played. */
  previousKey: string | null
  nextKey: string | null
  endsAt: number | null
  isCurrent: boolean
  top3: BoardEntry[]
  /** Those below the podium. */
  items: BoardEntry[]
  /**
   * Empty if the answer names no further part.
   */
  nextCursor: string
  total: number
  me: BoardMe | null
  rewardPlan: RewardPlan | null
}

export function parseBoardPage(period: BoardPeriod, value: unknown): BoardPage {
  const page = fieldsOf(value)
  return {
    periodKey: textOf(page['periodKey']),
    previousKey: textOf(page['previousKey']) || null,
    nextKey: textOf(page['nextKey']) || null,
    endsAt: numberOrNull(page['endsAt']),
    isCurrent: page['isCurrent'] === true,
    top3: listOf(page['top3']).flatMap((item) => parseEntry(item) ?? []),
    items: listOf(page['items']).flatMap((item) => parseEntry(item) ?? []),
    nextCursor: textOf(page['nextCursor']),
    total: countOf(page['total']),
    me: parseBoardMe(period, page['me']),
    rewardPlan: parseRewardBoard(page['rewardPlan']),
  }
}

function parseEntry(value: unknown): BoardEntry | null {
  const entry = fieldsOf(value)
  // The rank is rounded down and must be at least 1: 2.9 counts as 2, while 0.5 or a missing one
  // drops the entry.
  const rank = placeOf(entry['rank'])
  if (!rank) return null
  // Points count only together with a known status; without one the reward is null, whatever
  // points were sent.
  const { status, points } = fieldsOf(entry['reward'])
  // A missing return becomes 0, but rankChange, durationMs and days stay null, so that unknown can
  // be told from zero.
  return {
    rank,
    userId: nameOf(entry['userId']),
    name: nameOf(entry['name']),
    avatar: textOf(entry['avatar']) || null,
    equityReturn: numberOrNull(entry['equityReturn']) ?? 0,
    rankChange: numberOrNull(entry['rankChange']),
    rewardDays: countOf(entry['rewardDays']),
    stats: parsePeriodStats(entry['stats']),
    durationMs: numberOrNull(entry['durationMs']),
    days: numberOrNull(entry['days']),
    honors: parseHonors(entry['honors']),
    attemptNo: placeOf(entry['attemptNo']),
    provisional: entry['provisional'] === true,
    reward: isOneOf(status, ['granted', 'none'] as const) ? { status, points: countOf(points) } : null,
  }
}
