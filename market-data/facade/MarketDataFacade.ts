import { getErrorDetail } from './MarketDataError.ts'
import {
  clearMarketSnapshotCache,
  clearMarketSnapshotFailures,
  getNearestMarketSnapshotFailureRemainingMs,
} from './marketSnapshotCache.ts'
import { fetchQuoteSnapshots, fetchQuoteSnapshotsWithMeta } from './quoteSnapshots.ts'

/** The cached reads of market data, for screens that load them on demand. */
export const MarketDataFacade = {
  clearMarketSnapshotCache,
  clearMarketSnapshotFailures,
  getErrorDetail,
  getNearestMarketSnapshotFailureRemainingMs,
  fetchQuoteSnapshots,
  fetchQuoteSnapshotsWithMeta,
}
