/*
 * Turns the standings of a period into the page that a client sees. A request is resolved to a
 * period and a state of its board, narrowed to those followed if asked, and cut into a podium and
 * a list; then each result is joined with the player's profile, honors and rank in the period
 * before. The cursor carries period, state and last rank from one page to the next, so no paging
 * state is kept here. The visitor's own place is worked out from the whole board, whatever part of
 * it is shown.
 */
import type { Turns } from '#local-services/http/turns.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import type { Player } from '#local-services/operations/drills/players/DrillProfiles.ts'
import type { Visitor } from '#local-services/operations/drills/players/Visitor.ts'
import { MIN_REWARDED_PLAYERS, REWARD_POINTS } from '#packages/core/training/officialRules.ts'
import type { BoardEntry, BoardOwnPlace, BoardPage, BoardPeriod, RewardPlan } from '#packages/core/wire/drillHub.ts'
import { excludedReasonOf, returnOf, tradeStatsOf, type PeriodResult } from './PeriodResult.ts'
import { lastDayOf, parsePeriodKey, periodBefore, periodKeyOf, periodOf, type Period } from './periods.ts'
import type { Board } from './Standings.ts'

const PAGE_SIZE = 50
/**
 * Shown apart from the list, so a first page holds up to 3 + 50 players and later ones up to 50.
 */
const PODIUM_SIZE = 3

export interface BoardRequest {
  kind: BoardPeriod
  /** The present period without one. */
  key?: string | undefined
  /**
   * The nextCursor of the page before. The period named in it takes precedence over key.
   */
  cursor?: string | undefined
  /**
   * Has no effect without a visitor, who then gets the whole board.
   */
  isFollowing: boolean
}

/** A page shows the board as it was when its first page was asked for, as long as that state is at hand. */
export async function describeBoard(
  drills: Drills,
  visitor: Visitor | undefined,
  request: BoardRequest,
  turns: Turns,
): Promise<BoardPage> {
  const { calendar, follows, standings } = drills
  const { kind, isFollowing } = request
  const current = periodOf(kind, calendar.today)
  // The default applies only when the cursor names no period, that is on a first page. Its version
  // is then undefined and its rank 0.
  const { version, rank: lastRank, key = request.key } = readCursor(request.cursor)
  const period = key === undefined ? current : parsePeriodKey(kind, key)
  if (!period) throw new InvalidField('key', 'names no period')
  const board = standings.boardOf(period, version)
  const followed = isFollowing && visitor ? follows.followedBy(visitor.userId) : undefined
  const inScope = followed
    ? board.ranked.filter(({ userId }) => followed.has(userId) || userId === visitor!.userId)
    : board.ranked

  // Among those followed, the first three are seldom the best of all, and have no podium.
  const top3 = followed || lastRank > 0 ? [] : inScope.slice(0, PODIUM_SIZE)
  // Goes by rank and not by position, because ranks have gaps among those followed: after a page
  // that ended with rank 17, the next may start with 40. It relies on no two players sharing a
  // rank.
  const rest = inScope.slice(top3.length).filter(({ userId }) => board.ranks.get(userId)! > lastRank)
  const items = rest.slice(0, PAGE_SIZE)
  const ranksBefore = standings.boardOf(periodBefore(period)).ranks
  const me = visitor ? describeOwnPlace(drills, visitor, board) : null
  // Each result becomes a list of one entry, or an empty one if the account is gone, and flat()
  // joins them. The cursor is taken from the results instead, so a missing account at the end of a
  // page doesn't disturb paging.
  const describe = (results: readonly PeriodResult[]) =>
    turns.map(results, (result) => describeEntry(drills, { visitor, board, ranksBefore }, result))
  const isCurrent = period.firstDay === current.firstDay
  const previous = standings.nearestPlayed(period, 'before')
  // The present period can always be reached going forward, even if nobody has played in it yet.
  const next = isCurrent ? undefined : (standings.nearestPlayed(period, 'after') ?? current)
  return {
    periodKey: periodKeyOf(period),
    previousKey: previous ? periodKeyOf(previous) : null,
    nextKey: next ? periodKeyOf(next) : null,
    endsAt: calendar.startOf(lastDayOf(period) + 1),
    isCurrent,
    top3: (await describe(top3)).flat(),
    items: (await describe(items)).flat(),
    nextCursor: rest.length > items.length ? cursorAfter(board, items.at(-1)!) : '',
    total: inScope.length,
    me,
    rewardPlan: rewardPlanOf(board),
  }
}

/** Where the user stands among the others, whatever may be the reason for having no place. */
export function describeOwnPlace({ profiles }: Drills, { userId, docs }: Visitor, board: Board): BoardOwnPlace {
  const { boardName, joinBoard } = profiles.read(docs)
  const result = board.results.get(userId)
  const rank = board.ranks.get(userId) ?? null
  const returnAt = (place: number) => returnOf(board.ranked[place - 1]!)
  // Needs a result, so it is called only for a visitor with a rank. With returns of 0.05, 0.04,
  // 0.03 and 0.01, the fourth is 0.02 behind both the next place and the podium, and the first
  // leads by 0.01, which is the negated gap to the second.
  const gapTo = (place: number) => returnAt(place) - returnOf(result!)
  return {
    rank,
    equityReturn: result ? returnOf(result) : null,
    days: result?.days ?? null,
    durationMs: result?.durationMs ?? null,
    stats: result ? tradeStatsOf(result) : null,
    boardName: boardName ?? null,
    joinBoard,
    excludedReason: rank !== null ? null : excludedReason(boardName, joinBoard, result, board.period.kind),
    gapToNext: rank !== null && rank > 1 ? gapTo(rank - 1) : null,
    gapToPodium: rank !== null && rank > PODIUM_SIZE ? gapTo(PODIUM_SIZE) : null,
    leadOverSecond: rank === 1 && board.ranked.length > 1 ? -gapTo(2) : null,
  }
}

function excludedReason(
  boardName: string | undefined,
  joinBoard: boolean,
  result: PeriodResult | undefined,
  period: BoardPeriod,
) {
  // The order decides which reason is told when several apply: a missing name comes before having
  // left, and both before anything about the result. Without a result there is nothing to exclude,
  // hence null.
  if (boardName === undefined) return 'no_name'
  if (!joinBoard) return 'off'
  return result ? excludedReasonOf(result, period) : null
}

interface Scene {
  visitor: Visitor | undefined
  board: Board
  /** Of the period before. */
  ranksBefore: Board['ranks']
}

/** A player whose account is gone has no entry. */
function describeEntry(
  { official, profiles, records }: Drills,
  { visitor, board, ranksBefore }: Scene,
  result: PeriodResult,
): BoardEntry[] {
  const { userId } = result
  const { period, isFinal, ranked, ranks } = board
  const player = profiles.playerOf(userId)
  if (!player) return []
  // Results come from board.ranked, so each has a rank.
  const rank = ranks.get(userId)!
  // Missing for those without a place in the period before. Otherwise a climb is positive: from
  // rank 5 to rank 2 gives 3.
  const rankBefore = ranksBefore.get(userId)
  const isDay = period.kind === 'day'
  return [
    {
      ...profiles.nameOf(player),
      rank,
      equityReturn: returnOf(result),
      rankChange: rankBefore === undefined ? null : rankBefore - rank,
      rewardDays: records.rewardDaysOf(userId),
      stats: showsTrades(player, visitor) ? tradeStatsOf(result) : null,
      durationMs: isDay ? result.durationMs : null,
      days: isDay ? null : result.days,
      honors: records.badgesOf(userId),
      attemptNo: isDay ? (result.attemptNo ?? null) : null,
      provisional: isDay && !isFinal && isPlaying(official.entryOf(period.firstDay, userId)),
      reward: isFinal ? rewardOf(period, rank, ranked.length) : null,
    },
  ]
}

/**
 * True while one attempt is open, even if the result shown comes from an earlier one.
 */
function isPlaying({ attempts }: { attempts: readonly { state: string }[] }): boolean {
  return attempts.some(({ state }) => state === 'active')
}

function showsTrades({ userId, showTrades }: Player, visitor: Visitor | undefined): boolean {
  // Players see their own trades even when they hide them from others.
  return showTrades || userId === visitor?.userId
}

function rewardOf({ kind }: Period, rank: number, playerCount: number): BoardEntry['reward'] {
  // Ranks start at 1 and the table at 0. A rank past its end has no reward at all, while too few
  // players leave the points visible with the status 'none'.
  const points = REWARD_POINTS[kind][rank - 1]
  if (points === undefined) return null
  return { status: playerCount >= MIN_REWARDED_PLAYERS ? 'granted' : 'none', points }
}

function rewardPlanOf({ period, ranked }: Board): RewardPlan {
  return {
    enabled: true,
    minParticipants: MIN_REWARDED_PLAYERS,
    minDays: 0,
    participants: ranked.length,
    qualified: ranked.length >= MIN_REWARDED_PLAYERS,
    items: REWARD_POINTS[period.kind].map((points, index) => ({ rank: index + 1, points })),
  }
}

/**
 * Names the period, the state of its board and the last rank that has been sent. Without the period, who pages through
 * the present board past midnight would go on in that of the next day.
 */
function cursorAfter({ period, version, ranks }: Board, { userId }: PeriodResult): string {
  // Rank 53 on the board of 28 February 2027 gives "2027-02-28", the version and "53", joined by
  // dots. The version itself must not contain a dot, or readCursor refuses it.
  return [periodKeyOf(period), version, ranks.get(userId)!].join('.')
}

function readCursor(cursor: string | undefined): { key?: string; version?: string; rank: number } {
  // An empty cursor, as the last page sends it, counts as none.
  if (!cursor) return { rank: 0 }
  // Without a match the list is empty and all three stay undefined, which is refused below. Nine
  // digits at most keep the rank an exact number.
  const [, key, version, rank] = /^([\d-]+)\.([\w-]+)\.(\d{1,9})$/.exec(cursor) ?? []
  if (key === undefined || version === undefined) throw new InvalidField('cursor', 'is none of a board')
  return { key, version, rank: Number(rank) }
}
