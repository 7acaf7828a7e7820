// Any day of any market, whatever the review's window shows. Its records are those of the market under review, or they
// wait in the archive.
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { REVIEW_MARKETS, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { NO_DAYS, type MarketDays, type ReviewFields } from './ReviewState.ts'
import { marketDaysOf } from './storage/marketArchive.ts'

/** One date of one market. */
export interface DayAddress {
  date: string
  market: ReviewMarket
}

/** What everything outside the review's window means by the review: the present one of the market that counts every holding. */
export function presentReviewDay(nowMs = Date.now()): DayAddress {
  const market = REVIEW_MARKETS[0]!
  return { date: latestBegunTradeDate(nowMs, market), market }
}

/** The fields as they would be if the window showed the day. */
export function fieldsOnDay(state: ReviewFields, { date, market }: DayAddress): ReviewFields {
  const days = market === state.reviewMarket ? state : (state.marketArchive[market] ?? NO_DAYS)
  return { ...state, ...marketDaysOf(days), reviewMarket: market, reviewDate: date, notesDate: date }
}

/** Puts a change of `fieldsOnDay` where the day's market keeps its records. */
export function changeOnDay(
  state: ReviewFields,
  { date, market }: DayAddress,
  change: Partial<ReviewFields>,
): Partial<ReviewFields> {
  if (market === state.reviewMarket) return change
  const known = state.marketArchive[market] ?? { ...NO_DAYS, reviewDate: date, notesDate: date }
  const isOfDays = ([name]: [string, unknown]) => Object.hasOwn(NO_DAYS, name)
  const days = Object.fromEntries(Object.entries(change).filter(isOfDays)) as Partial<MarketDays>
  const others = Object.fromEntries(Object.entries(change).filter((entry) => !isOfDays(entry)))
  return { ...others, marketArchive: { ...state.marketArchive, [market]: { ...known, ...days } } }
}
