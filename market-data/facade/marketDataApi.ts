import { fetchCategoryInstruments, searchCatalogScopes } from '#market-data/instruments/categories/catalogSearches.ts'
import {
  fetchPickerCategories,
  getPickerCategoriesSnapshot,
} from '#market-data/instruments/categories/fetchPickerCategories.ts'
import { fetchWatchlistQuotesWithFallback } from '#market-data/quotes/reads/fetchSecurityQuotes.ts'
import type { Security } from '#market-data/quotes/reads/Security.ts'
import { fetchBoardDetailSnapshot } from '#market-data/reference/boardDetail.ts'
import { fetchBoardMembers, fetchBoardsOfStock } from '#market-data/reference/boardMembers.ts'
import { fetchBoardMoneyFlow, type BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { fetchLimitList } from '#market-data/reference/fetchLimitList.ts'

/** What the stock picker and the market panels ask of the data service. */
export const marketDataApi = {
  fetchQuotes: ({ securities, signal }: { securities: readonly Security[]; signal?: AbortSignal }) =>
    fetchWatchlistQuotesWithFallback(securities, signal),
  fetchPickerCategories,
  getPickerCategoriesSnapshot,
  fetchPickerCatalog: (params: Parameters<typeof fetchCategoryInstruments>[0] & { signal?: AbortSignal }) =>
    fetchCategoryInstruments(params, params.signal),
  searchPickerCatalogGroups: searchCatalogScopes,
  fetchBoardMoneyFlow: ({ kind, window }: { kind: BoardKind; window: number }) => fetchBoardMoneyFlow(kind, window),
  fetchBoardDetailSnapshot,
  fetchIndustryStocks: fetchBoardMembers,
  fetchConceptStocks: fetchBoardMembers,
  fetchBoardsOfStock,
  fetchLimitList: async ({ tradeDate }: { tradeDate: string }) => ({
    items: await fetchLimitList(tradeDate),
    tradeDate,
  }),
}
