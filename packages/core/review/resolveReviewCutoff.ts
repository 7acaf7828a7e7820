/*
 * Compares a review date with the market's latest begun trade date and turns the outcome into a
 * verdict on live data with the message keys to show. The mode is settled first, and the block,
 * the text and the source key all follow from it.
 */
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { DEFAULT_REVIEW_MARKET, REVIEW_MARKET_TABLE, settledClock, type ReviewMarket } from './reviewMarkets.ts'

/** Whether a review date may show live data, and what to tell the reader about it. */
export interface ReviewCutoff {
  reviewDate: string
  /** The market's present date under review. */
  marketDate: string
  mode: 'realtime' | 'historical' | 'future' | 'invalid'
  /** Only the present review may show live data. */
  blocked: boolean
  cutoffKey: string
  cutoffValues: Record<string, string>
  sourceKey: string
}

export function resolveReviewCutoff(
  reviewDate: string,
  nowMs = Date.now(),
  market: ReviewMarket = DEFAULT_REVIEW_MARKET,
): ReviewCutoff {
  const marketDate = latestBegunTradeDate(nowMs, market)
  const mode = modeOf(reviewDate, marketDate)
  const zone = REVIEW_MARKET_TABLE[market].timeZone
  // An invalid or future date is blocked just like a past one.
  const blocked = mode !== 'realtime'
  return {
    reviewDate,
    marketDate,
    mode,
    blocked,
    ...CUTOFF_TEXTS[mode]({ date: reviewDate, zone, time: settledClock(market) }),
    sourceKey: blocked ? 'reviewDomain.cutoff.sourceBlocked' : 'reviewDomain.cutoff.sourceRealtime',
  }
}

type CutoffText = (facts: {
  date: string
  zone: string
  time: string
}) => Pick<ReviewCutoff, 'cutoffKey' | 'cutoffValues'>

/**
 * The two modes share one text, so only `mode` tells a reader of the result which it was.
 */
const pastOrFuture: CutoffText = ({ date, zone }) => ({
  cutoffKey: 'reviewDomain.cutoff.historical',
  cutoffValues: { date, zone },
})

/**
 * Typed as a full record, so a new mode won't compile until it has a text.
 */
const CUTOFF_TEXTS: Record<ReviewCutoff['mode'], CutoffText> = {
  realtime: ({ zone, time }) => ({ cutoffKey: 'reviewDomain.cutoff.realtime', cutoffValues: { zone, time } }),
  historical: pastOrFuture,
  future: pastOrFuture,
  invalid: ({ zone }) => ({ cutoffKey: 'reviewDomain.cutoff.invalid', cutoffValues: { zone } }),
}

function modeOf(reviewDate: string, marketDate: string): ReviewCutoff['mode'] {
  // This comes first because the comparisons below work on plain strings. With four-digit years
  // "2024-05-09" sorts before "2024-05-10", but "10000-01-01" would sort before both.
  if (!/^\d{4}-/.test(reviewDate) || Number.isNaN(dayOfDateKey(reviewDate))) return 'invalid'
  if (reviewDate === marketDate) return 'realtime'
  return reviewDate < marketDate ? 'historical' : 'future'
}
