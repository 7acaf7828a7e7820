import {
  fetchHolderNumbersWithFallback,
  fetchHolderTradesWithFallback,
  fetchShareFloatsWithFallback,
  fetchTop10FloatHoldersWithFallback,
  fetchTop10HoldersWithFallback,
} from '#market-data/reference/companies/holders.ts'
import {
  fetchBalanceSheetsWithFallback,
  fetchCashFlowStatementsWithFallback,
  fetchDividendWithFallback,
  fetchExpressWithFallback,
  fetchFinaIndicatorBatch,
  fetchFinaIndicatorsWithFallback,
  fetchForecastWithFallback,
  fetchHkFinaWithFallback,
  fetchIncomeStatementsWithFallback,
} from '#market-data/reference/companies/statements.ts'
import {
  fetchFuturesHoldingRanksWithFallback,
  fetchFuturesSettleInfoWithFallback,
  fetchFuturesWarehouseStocksWithFallback,
  fetchFuturesWeeklyDetailWithFallback,
  fetchNanhuaIndexDailyWithFallback,
  fetchSgeDailyWithFallback,
} from '#market-data/reference/futures/futuresStatistics.ts'
import {
  fetchCnCpiWithFallback,
  fetchCnGdpWithFallback,
  fetchCnScheduleWithFallback,
} from '#market-data/reference/macro/officialFigures.ts'
import {
  fetchFundNavWithFallback,
  fetchIndexList,
  fetchIndexWeightWithFallback,
  fetchIndustryStockBasicsWithFallback,
  fetchSwIndustriesWithFallback,
} from '#market-data/reference/market-wide/classifications.ts'
import {
  fetchHsgtFlowWithFallback,
  fetchHsgtTop10ByDateWithFallback,
  fetchLatestHsgtTop10WithFallback,
} from '#market-data/reference/market-wide/connect.ts'
import {
  fetchIndexDailyWithFallback,
  fetchMarketBreadthWithFallback,
  fetchMarketDailyInfoWithFallback,
  fetchRecentDailyBatch,
  fetchTradeCal,
} from '#market-data/reference/market-wide/marketDays.ts'
import {
  fetchScreenerDataset,
  fetchScreenerRows,
  normalizeScreenerItems,
} from '#market-data/reference/market-wide/screener.ts'
import {
  fetchAnnouncementsWithFallback,
  fetchCctvNewsWithFallback,
  fetchMajorNewsWithFallback,
  fetchNewsWithFallback,
} from '#market-data/reference/news/newsReaders.ts'
import {
  fetchDailyBasicBatchWithFallback,
  fetchDailyBasicSeriesWithFallback,
  fetchDailyBasicWithFallback,
} from '#market-data/reference/trading/dailyBasic.ts'
import {
  fetchBlockTradesWithFallback,
  fetchChipDistWithFallback,
  fetchChipPerfWithFallback,
  fetchHsgtTop10BySymbolWithFallback,
  fetchLimitListWithFallback,
  fetchMarginDetailWithFallback,
  fetchMoneyFlowSeriesWithFallback,
  fetchStockFactorWithFallback,
} from '#market-data/reference/trading/tradingStatistics.ts'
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

  fetchBalanceSheetsWithFallback,
  fetchCashFlowStatementsWithFallback,
  fetchDividendWithFallback,
  fetchExpressWithFallback,
  fetchFinaIndicatorBatch,
  fetchFinaIndicatorsWithFallback,
  fetchForecastWithFallback,
  fetchHkFinaWithFallback,
  fetchHolderNumbersWithFallback,
  fetchHolderTradesWithFallback,
  fetchIncomeStatementsWithFallback,
  fetchShareFloatsWithFallback,
  fetchTop10FloatHoldersWithFallback,
  fetchTop10HoldersWithFallback,

  fetchBlockTradesWithFallback,
  fetchChipDistWithFallback,
  fetchChipPerfWithFallback,
  fetchDailyBasicBatchWithFallback,
  fetchDailyBasicSeriesWithFallback,
  fetchDailyBasicWithFallback,
  fetchHsgtTop10BySymbolWithFallback,
  fetchLimitListWithFallback,
  fetchMarginDetailWithFallback,
  fetchMoneyFlowSeriesWithFallback,
  fetchStockFactorWithFallback,

  fetchFundNavWithFallback,
  fetchHsgtFlowWithFallback,
  fetchHsgtTop10ByDateWithFallback,
  fetchIndexDailyWithFallback,
  fetchIndexList,
  fetchIndexWeightWithFallback,
  fetchIndustryStockBasicsWithFallback,
  fetchLatestHsgtTop10WithFallback,
  fetchMarketBreadthWithFallback,
  fetchMarketDailyInfoWithFallback,
  fetchRecentDailyBatch,
  fetchScreenerDataset,
  fetchScreenerRows,
  fetchSwIndustriesWithFallback,
  fetchTradeCal,
  normalizeScreenerItems,

  fetchAnnouncementsWithFallback,
  fetchCctvNewsWithFallback,
  fetchCnCpiWithFallback,
  fetchCnGdpWithFallback,
  fetchCnScheduleWithFallback,
  fetchFuturesHoldingRanksWithFallback,
  fetchFuturesSettleInfoWithFallback,
  fetchFuturesWarehouseStocksWithFallback,
  fetchFuturesWeeklyDetailWithFallback,
  fetchMajorNewsWithFallback,
  fetchNanhuaIndexDailyWithFallback,
  fetchNewsWithFallback,
  fetchSgeDailyWithFallback,
}
