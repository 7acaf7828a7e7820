// Turns what the drill service answers into records that no screen has to doubt. Nothing here fails: what is missing
// or malformed becomes an empty list, a zero or null.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { fieldsOf, isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { MAX_STYLE_TAGS, STYLE_TAGS, type StyleTagKey } from '#packages/core/training/honors.ts'
import {
  BOARD_PERIODS,
  type BoardPeriod,
  type HonorRecord,
  type OfficialPeriodResult,
  type PeriodTradeStats,
  type StyleTag,
  type TrainingStats,
  type LeagueTier,
} from '#packages/core/wire/drillHub.ts'
import { countOf, nameOf, numberOrNull, placeOf, readUnique, textOf } from './fields.ts'
import { parseHonors } from './honors.ts'
import { normalizeLeagueTier } from './leagues.ts'

/**
 * The reasons accepted from an answer. 'none' is kept out of the list because unrankedReason adds
 * it itself when it finds no other.
 */
const EXCLUDED_REASONS = ['no_name', 'off', 'no_trade', 'drawdown'] as const
const ATTEMPT_STATES = ['active', 'locked', 'void'] as const

/** Why a user has no place on a board. */
export type UnrankedReason = (typeof EXCLUDED_REASONS)[number] | 'none'

/** A question in a list. */
export interface SessionListItem {
  sessionId: string
  /**
   * 0 if the answer gives no number.
   */
  questionNo: number
  official: boolean
  /**
   * Whatever is not 'active' counts as finished, a missing status included.
   */
  status: 'active' | 'finished'
  /**
   * Taken from createdAt, and 0 if that is missing.
   */
  startedAt: number
  finishedAt: number | null
  /** Null while it is not shown. */
  symbol: StockInfo | null
  timeframe: string
  trades: number
  /** Null without a trade. */
  accountReturn: number | null
  /** The day that an official question belongs to. */
  editionDay: string
  attemptNo: number | null
  attemptState: (typeof ATTEMPT_STATES)[number] | null
}

export interface SessionListPage {
  items: SessionListItem[]
  /**
   * Empty if there is none. Unusable items are dropped from a page without touching the cursor, so
   * an empty list alone does not mean the end.
   */
  nextCursor: string
  recordsHidden: boolean
}

export function parseSessionList(value: unknown): SessionListPage {
  const { items, nextCursor, recordsHidden } = fieldsOf(value)
  return {
    items: listOf(items).flatMap((item) => parseSession(fieldsOf(item)) ?? []),
    nextCursor: textOf(nextCursor),
    recordsHidden: recordsHidden === true,
  }
}

function parseSession(item: Record<string, unknown>): SessionListItem | null {
  // The id has to be a text here: unlike the ids read through nameOf, a number drops the item.
  const sessionId = textOf(item['id'])
  if (!sessionId || item['replay'] === true) return null
  // A missing count is taken as 0, which also makes accountReturn null below, even if a return was
  // sent.
  const trades = numberOrNull(item['trades']) ?? 0
  const { attemptState } = item
  return {
    sessionId,
    questionNo: numberOrNull(item['questionNo']) ?? 0,
    official: item['official'] === true,
    status: item['status'] === 'active' ? 'active' : 'finished',
    startedAt: numberOrNull(item['createdAt']) ?? 0,
    finishedAt: numberOrNull(item['finishedAt']),
    symbol: parseSymbol(fieldsOf(item['symbol'])),
    timeframe: textOf(item['timeframe']),
    trades,
    accountReturn: trades > 0 ? numberOrNull(item['equityReturn']) : null,
    editionDay: textOf(item['editionDay']),
    attemptNo: numberOrNull(item['attemptNo']),
    attemptState: isOneOf(attemptState, ATTEMPT_STATES) ? attemptState : null,
  }
}

function parseSymbol(symbol: Record<string, unknown>): StockInfo | null {
  const [code, name] = [nameOf(symbol['code']), nameOf(symbol['name'])]
  // The code is passed along with the market that was sent. If no market comes of it, or the name
  // is empty, the whole symbol is null, just as for one that is not shown.
  const market = normalizeMarketCode(symbol['market'], code)
  return name && market ? { market, code, name, type: 'stock' } : null
}

export function parseTrainingStats(value: unknown): TrainingStats | null {
  const { stats: counted, questionCurve, resetCards } = fieldsOf(value)
  const stats = fieldsOf(counted)
  // The one field that the statistics cannot do without: if it is missing, the answer is null as a
  // whole. A count of 0 is valid and gives a record.
  const trades = numberOrNull(stats['trades'])
  if (trades === null) return null
  // Left out of the record when absent, not set to null. The same holds for resetCards below,
  // whose absence tells useMyTrainingStats that no reset is offered. Each parse builds new cards,
  // and that hook relies on this to notice that the statistics were read again.
  const resetAt = numberOrNull(stats['resetAt'])
  const { remaining, limit } = fieldsOf(resetCards)
  return {
    stats: {
      questions: numberOrNull(stats['questions']) ?? 0,
      avgQuestionReturn: numberOrNull(stats['avgQuestionReturn']) ?? 0,
      trades,
      winRate: numberOrNull(stats['winRate']),
      avgReturn: numberOrNull(stats['avgReturn']),
      avgR: numberOrNull(stats['avgR']),
      practiceDays: numberOrNull(stats['practiceDays']),
      ...(resetAt !== null && { resetAt }),
    },
    questionCurve: listOf(questionCurve).flatMap((point) => {
      const { time, equityReturn } = fieldsOf(point)
      const [at, result] = [numberOrNull(time), numberOrNull(equityReturn)]
      // A point needs both numbers. They are compared with null because a return of 0 is a valid
      // point.
      return at === null || result === null ? [] : { time: at, equityReturn: result }
    }),
    ...(isJsonObject(resetCards) && { resetCards: { remaining: countOf(remaining), limit: countOf(limit) } }),
  }
}

/** At most one tag of each dimension: the first. */
export function parseStyleTags(value: unknown): StyleTag[] {
  // Runs only on tags that parseStyleTag has accepted, so the lookup finds an entry for each key.
  const dimensionOf = ({ key }: StyleTag) => STYLE_TAGS[key].dimension
  // The cut comes after the duplicates are gone; the other way round, a repeated dimension could
  // use up a place.
  return readUnique(listOf(value), parseStyleTag, dimensionOf).slice(0, MAX_STYLE_TAGS)
}

function parseStyleTag(item: unknown): StyleTag | null {
  const { key, value, threshold, count, total, trades, windowDays } = fieldsOf(item)
  const [measured, all] = [numberOrNull(value), numberOrNull(total)]
  // Asks for the table's own keys, since a name such as 'constructor' is inherited by ordinary
  // objects and would pass a check with in. Value and total are required, while the other numbers
  // may be missing.
  if (typeof key !== 'string' || !Object.hasOwn(STYLE_TAGS, key) || measured === null || all === null) return null
  return {
    key: key as StyleTagKey,
    value: measured,
    threshold: numberOrNull(threshold) ?? 0,
    count: numberOrNull(count),
    total: countOf(all),
    trades: numberOrNull(trades),
    windowDays: numberOrNull(windowDays),
  }
}

/** What a player shows of themselves. */
export interface DrillUserPage {
  userId: string
  name: string
  avatar: string | null
  bio: string
  isSelf: boolean
  joinBoard: boolean
  showTrades: boolean
  showSymbols: boolean
  official: { periods: OfficialPeriodResult[] }
  /**
   * Comes from the field personal of the answer, and is read independently of the two scopes
   * below.
   */
  training: TrainingStats | null
  /**
   * Null unless the answer has the fields of both scopes. Within it, each scope may still be null
   * by itself.
   */
  trainingByScope: { personal: TrainingStats | null; official: TrainingStats | null } | null
  honors: HonorRecord[]
  styleTags: StyleTag[]
  isFollowing: boolean
  /**
   * Null means that the answer does not tell, which is not the same as 0 followers.
   */
  followerCount: number | null
  rewardDays: number | null
  league: { tier: LeagueTier } | null
}

/**
 * Flags fall back in two ways. Joining the board and showing trades and symbols hold unless the
 * answer says false, while isSelf and isFollowing need an explicit true. A repeated official
 * period keeps its first result.
 */
export function parseUserPage(value: unknown): DrillUserPage {
  const page = fieldsOf(value)
  const tier = normalizeLeagueTier(fieldsOf(page['league'])['tier'])
  // Asks whether the fields are present, not what they hold: two fields that are both null still
  // give an object, with null for each scope.
  const hasScopes = 'trainingPersonal' in page && 'trainingOfficial' in page
  return {
    userId: nameOf(page['userId']),
    name: nameOf(page['name']),
    avatar: textOf(page['avatar']) || null,
    bio: textOf(page['bio']).trim(),
    isSelf: page['isSelf'] === true,
    joinBoard: page['joinBoard'] !== false,
    showTrades: page['showTrades'] !== false,
    showSymbols: page['showSymbols'] !== false,
    official: {
      periods: readUnique(listOf(fieldsOf(page['official'])['periods']), parsePeriodResult, ({ period }) => period),
    },
    training: parseTrainingStats(page['personal']),
    trainingByScope: hasScopes
      ? {
          personal: parseTrainingStats(page['trainingPersonal']),
          official: parseTrainingStats(page['trainingOfficial']),
        }
      : null,
    honors: parseHonors(page['honors']),
    styleTags: parseStyleTags(page['styleTags']),
    isFollowing: page['isFollowing'] === true,
    followerCount: numberOrNull(page['followerCount']),
    rewardDays: numberOrNull(page['rewardDays']),
    league: tier && { tier },
  }
}

function parsePeriodResult(value: unknown): OfficialPeriodResult | null {
  const { period, equityReturn, days, durationMs, rank, excludedReason, stats } = fieldsOf(value)
  // A result for an unknown period is dropped, while an unknown excludedReason only becomes null
  // and leaves the result in place.
  if (!isOneOf(period, BOARD_PERIODS)) return null
  return {
    period,
    equityReturn: numberOrNull(equityReturn) ?? 0,
    days: numberOrNull(days),
    durationMs: numberOrNull(durationMs),
    rank: placeOf(rank),
    excludedReason: isOneOf(excludedReason, EXCLUDED_REASONS) ? excludedReason : null,
    stats: parsePeriodStats(stats),
  }
}

export function parsePeriodStats(value: unknown): PeriodTradeStats | null {
  const { trades, avgTradeReturn, maxDrawdown } = fieldsOf(value)
  // As in parseTrainingStats, the count of trades decides whether there is a record. The other two
  // numbers fall back to 0.
  const count = numberOrNull(trades)
  if (count === null) return null
  return {
    trades: count,
    avgTradeReturn: numberOrNull(avgTradeReturn) ?? 0,
    maxDrawdown: numberOrNull(maxDrawdown) ?? 0,
  }
}

/** The user's own place on a board. */
export interface BoardMe {
  period: BoardPeriod
  /** Null without one. */
  boardName: string | null
  /**
   * Null for somebody without a place. Exactly one of rank and reason is null.
   */
  rank: number | null
  /**
   * Null if it is not told, whereas an entry in the list of a board falls back to 0.
   */
  equityReturn: number | null
  days: number | null
  durationMs: number | null
  stats: PeriodTradeStats | null
  /** Null for somebody who is ranked. */
  reason: UnrankedReason | null
  /** What is missing to the place above and to the third, and the first place's lead. */
  gapToNext: number | null
  gapToPodium: number | null
  leadOverSecond: number | null
}

export function parseBoardMe(period: BoardPeriod, value: unknown): BoardMe | null {
  // A value that is no object means that nothing is known of the user. An empty object still gives
  // a record, with the reason 'none'.
  if (!isJsonObject(value)) return null
  const rank = placeOf(value['rank'])
  return {
    period,
    boardName: textOf(value['boardName']) || null,
    rank,
    equityReturn: numberOrNull(value['equityReturn']),
    days: numberOrNull(value['days']),
    durationMs: numberOrNull(value['durationMs']),
    stats: parsePeriodStats(value['stats']),
    reason: rank === null ? unrankedReason(value) : null,
    gapToNext: numberOrNull(value['gapToNext']),
    gapToPodium: numberOrNull(value['gapToPodium']),
    leadOverSecond: numberOrNull(value['leadOverSecond']),
  }
}

/** A field that is absent tells nothing. */
function unrankedReason({ boardName, joinBoard, excludedReason }: Record<string, unknown>): UnrankedReason {
  // Tried first, so somebody who has left the boards is told that, even if their name is missing
  // too or the service gives another reason.
  if (joinBoard === false) return 'off'
  // An absent name is passed over, but null, an empty text or a value of another type counts as
  // having no name.
  if (boardName !== undefined && !textOf(boardName)) return 'no_name'
  // The service's own reason comes last, and one that is not in the list reads as 'none'.
  return isOneOf(excludedReason, EXCLUDED_REASONS) ? excludedReason : 'none'
}
