import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { buildReviewTimeline } from '#features/training/review/buildReviewTimeline.ts'
import { questionDrawdown } from '#features/training/review/questionDrawdown.ts'
import { buildReviewTradeMarks } from '#features/training/review/reviewModel.ts'
import { aggregateBarsToTimeframe, bucketStartTime } from '#features/training/session/barBuckets.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { loadDrillReviewWithRetry, loadDrillSummary } from '#features/training/session/drillFetch.ts'
import { parseDayStanding } from '#features/training-hub/model/dayStanding.ts'
import { numberOrNull, placeOf } from '#features/training-hub/model/fields.ts'
import { isHonorObtained } from '#features/training-hub/model/honors.ts'
import { parseUserPage } from '#features/training-hub/model/hubModel.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { DrillProfile } from '#packages/core/training/drillProfile.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { HonorRecord, StyleTag } from '#packages/core/wire/drillHub.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'

/** Days before the question, so that one sees what it began with. */
const POSTER_CONTEXT_BARS = 20
/** More would not be told apart. */
const POSTER_MAX_BARS = 90

export interface PosterBar {
  time: number
  open: number
  high: number
  low: number
  close: number
}

export interface PosterFill {
  time: number
  action: 'buy' | 'sell'
  price: number
}

export interface PosterTrade {
  /** On the account. */
  returnRate: number
  fills: PosterFill[]
}

export interface PosterData {
  kind: 'official' | 'practice'
  /** Instrument and bars must not show, because others are still trading on them. */
  spoilerGuard: boolean
  /** Null for somebody without a board name. The account's own name never shows. */
  name: string | null
  /** When the question was finished. */
  finishedAtMs: number
  questionNo: number
  symbol: StockInfo
  showSymbols: boolean
  /** Null when nothing was traded. */
  returnRate: number | null
  maxDrawdown: number
  elapsedSeconds: number
  trades: PosterTrade[]
  /** Empty while there is something to guard. */
  bars: PosterBar[]
  /** The first bar of the question. Those before it are context. */
  questionStart: number
  player: PosterPlayer
}

/** What a poster adds about its player. Each part may be missing. */
export interface PosterPlayer {
  /** Of today's official question, while it counts. */
  dayRank: number | null
  beatPercent: number | null
  /** The number of that question. */
  attemptSeq: number | null
  streakDays: number | null
  honor: HonorRecord | null
  styleTags: StyleTag[]
}

const UNKNOWN_PLAYER: PosterPlayer = {
  dayRank: null,
  beatPercent: null,
  attemptSeq: null,
  streakDays: null,
  honor: null,
  styleTags: [],
}

/**
 * Reads what a poster tells. It needs the question, and the profile, since a player without a name is another than one whose
 * name could not be read. What else can't be read is left out.
 */
export async function loadPosterData(sessionId: string, signal: AbortSignal): Promise<PosterData> {
  const [review, profile] = await Promise.all([loadDrillReviewWithRetry(sessionId, signal), drillApi.profile(signal)])
  return buildPosterData(review, profile, await loadPlayer(review, profile.publicId, signal))
}

async function loadPlayer(
  { id, official }: DrillReview,
  publicId: string | undefined,
  signal: AbortSignal,
): Promise<PosterPlayer> {
  const [page, summary] = await Promise.all([
    publicId ? drillApi.user(publicId, signal).catch(() => null) : null,
    loadDrillSummary(signal).catch(() => ({})),
  ])
  const { honors, styleTags } = parseUserPage(page)
  const { today, day, streak } = fieldsOf(summary)
  const { sessionId, questionSeq } = fieldsOf(fieldsOf(today)['me'])
  const standing = official && sessionId === id ? parseDayStanding(day) : null
  return {
    dayRank: standing?.rank ?? null,
    beatPercent: standing?.beatPercent ?? null,
    attemptSeq: standing && placeOf(questionSeq),
    streakDays: numberOrNull(fieldsOf(streak)['current']),
    honor: honors.find(isHonorObtained) ?? null,
    styleTags,
  }
}

export function buildPosterData(
  review: DrillReview,
  { boardName, showSymbols = true }: Partial<DrillProfile> = {},
  player = UNKNOWN_PLAYER,
): PosterData {
  const { official, questionNo, symbol, bars, startIndex, durationMs, finishedAt } = review
  const timeline = buildReviewTimeline(review)
  const spoilerGuard = official && !symbol.name
  const marks = buildReviewTradeMarks(timeline)
  const traded = timeline.rounds.filter(({ accountReturnRate }) => accountReturnRate !== null)

  const days = aggregateBarsToTimeframe(bars.items, '1d')
  const anchorDay = bucketStartTime(bars.items[startIndex]!.time, '1d')
  const firstDay = days.findIndex(({ time }) => time > anchorDay)
  const start = firstDay < 0 ? days.length - 1 : firstDay
  const from = Math.max(0, start - POSTER_CONTEXT_BARS, days.length - POSTER_MAX_BARS)
  return {
    kind: official ? 'official' : 'practice',
    spoilerGuard,
    name: boardName ?? null,
    finishedAtMs: finishedAt,
    questionNo,
    symbol: { ...symbol, type: 'stock' },
    showSymbols,
    returnRate: traded.length > 0 ? timeline.finalReturn : null,
    maxDrawdown: questionDrawdown(timeline),
    elapsedSeconds: Math.round(durationMs / SECOND_MS),
    trades: traded.map(({ roundNo, accountReturnRate }) => ({
      returnRate: accountReturnRate!,
      fills: marks
        .filter((mark) => mark.roundNo === roundNo)
        .map(({ time, action, price }) => ({ time: bucketStartTime(time, '1d'), action, price })),
    })),
    bars: spoilerGuard
      ? []
      : days.slice(from).map(({ time, open, high, low, close }) => ({ time, open, high, low, close })),
    questionStart: Math.max(0, start - from),
    player,
  }
}
