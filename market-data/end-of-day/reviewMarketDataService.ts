import {
  fetchEodScreener,
  fetchMarketDaily,
  fetchMarketFundFlows,
  fetchNorthboundFlows,
  fetchReviewBoardFlows,
  fetchReviewIndexCards,
  fetchReviewScreener,
  marketOverviewCacheKey,
  resolveReviewTradeDate,
  settledTradeDateKey,
} from './endOfDayReaders.ts'
import { fetchSettledQuotes } from './fetchSettledQuotes.ts'
import { cachedReviewFetch, dropReviewCache, readReviewCache, writeReviewCache } from './reviewCache.ts'

/** What the daily review reads of markets whose day is over. Nothing of it is stored. */
export const reviewMarketDataService = {
  cachedReviewFetch,
  readReviewCache,
  writeReviewCache,
  dropReviewCache,
  settledTradeDateKey,
  resolveReviewTradeDate,
  marketOverviewCacheKey,
  fetchSettledQuotes,
  fetchMarketFundFlows,
  fetchNorthboundFlows,
  fetchMarketDaily,
  fetchReviewIndexCards,
  fetchReviewScreener,
  fetchEodScreener,
  fetchReviewBoardFlows,
}
