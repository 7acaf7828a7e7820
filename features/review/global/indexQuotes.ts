/*
 * Reads daily candles for each index of a market and turns them into quotes with a price, a change
 * and a short line of closes. The hook picks the market and date, and the fetch reads all indices
 * at once and gathers their failures. Each quote carries the date of its own last bar, from which
 * the whole is judged late or not.
 */
import { SourceReads } from '#features/review/data/failures.ts'
import { useReviewData, type Loaded } from '#features/review/data/useReviewData.ts'
import type { ReviewIndexItem } from '#features/review/market/ReviewIndexCard.tsx'
import { useFiguresDate, useIsPastReview, useReviewDay } from '#features/review/window/reviewDay.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { cutCandlesAtTradeDate, dailyBarDate } from '#packages/core/markets/settledDays.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { reviewMarketProfile, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'

const SPARK_DAYS = 20
/**
 * More than the line needs, since some bars read may lie after the date and are cut away.
 */
const BARS = 30

export type GlobalIndexQuote = ReviewIndexItem

/** The indices of another market on the day under review, or on the latest that is final. */
export function useGlobalIndexQuotes() {
  const { reviewMarket } = useReviewDay()
  const tradeDate = useFiguresDate()
  const isPast = useIsPastReview()
  // The series carries the date only for a past day, so the current days of a market share one
  // series.
  const data = useReviewData(
    `review:global-index:${reviewMarket}:${tradeDate}`,
    () => fetchGlobalIndexQuotes(reviewMarket, tradeDate),
    { series: `indices ${reviewMarket} ${isPast ? tradeDate : ''}` },
  )
  return { ...data, tradeDate }
}

/** Fails only when no index could be read. */
export async function fetchGlobalIndexQuotes(
  market: ReviewMarket,
  tradeDate: string,
): Promise<Loaded<GlobalIndexQuote[]>> {
  const reads = new SourceReads()
  const { indices } = reviewMarketProfile(market)
  const quotes = await Promise.all(
    indices.map((index) => reads.read(index.code, () => readQuote(index, indexStock(index, market), tradeDate))),
  )
  // Drops indices without a bar up to the date.
  const value = quotes.filter((quote) => quote !== undefined)
  // Having no quotes and no failures isn't an error: the list is returned empty. The length check
  // below matters then, as "every" is true for an empty list.
  if (value.length === 0 && reads.failures.length > 0) throw new Error('No index could be read')
  // Not all of them trade on the same days: gold rests on a Sunday, when bitcoin doesn't.
  const isLate = value.length > 0 && value.every(({ asOfDate }) => asOfDate < tradeDate)
  return { value, failures: reads.failures, isLate }
}

type Index = ReturnType<typeof reviewMarketProfile>['indices'][number]

function indexStock({ code, name, instrumentId }: Index, market: ReviewMarket): StockInfo {
  // Without a type, the identifier says what trades round the clock.
  return market === 'GLOBAL'
    ? toReviewInstrument(code, name, 'FX', '', { instrumentId })
    : toReviewInstrument(code, name, market, 'index', { instrumentId })
}

async function readQuote(index: Index, stock: StockInfo, tradeDate: string): Promise<GlobalIndexQuote | undefined> {
  // Past the date's bar in every time zone.
  const endMs = Date.parse(tradeDate) + 2 * DAY_MS
  // A limit that still lies in the future is left out.
  const to = endMs < Date.now() ? endMs : undefined
  const { candles } = await fetchCandlesFirstPage(stock, '1d', undefined, { countBack: BARS, adjust: 'none', to })
  const known = cutCandlesAtTradeDate(stock, candles, tradeDate)
  // The change is measured between the last two bars left: closes of 100 and 102 give 2. Without
  // an earlier close, or with one of 0, it is null, while the price is still shown.
  const [before, last] = [known.at(-2), known.at(-1)]
  if (!last) return undefined
  const { code, name, nameKey, instrumentId } = index
  return {
    code,
    name,
    nameKey,
    instrumentId,
    price: last.close,
    changePercent: before?.close ? (last.close / before.close - 1) * 100 : null,
    spark: known.slice(-SPARK_DAYS).map(({ close }) => close),
    asOfDate: dailyBarDate(stock, last.time),
  }
}
