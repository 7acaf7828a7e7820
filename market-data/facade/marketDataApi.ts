/*
 * Gathers the reads of quotes, picker catalogues, boards, the screener and limit lists in one
 * object that holds no state of its own. Some entries are the underlying functions themselves;
 * others turn one object of named arguments into positional ones, or wrap a list as `items`.
 * Industry and concept stocks go through the same function.
 */
import { fetchCategoryInstruments, searchCatalogScopes } from '#market-data/instruments/categories/catalogSearches.ts'
import {
  fetchPickerCategories,
  getPickerCategoriesSnapshot,
} from '#market-data/instruments/categories/fetchPickerCategories.ts'
import { fetchWatchlistQuotesWithFallback } from '#market-data/quotes/reads/fetchSecurityQuotes.ts'
import type { Security } from '#market-data/quotes/reads/Security.ts'
import { fetchBoardDetailSnapshot } from '#market-data/reference/boardDetail.ts'
import { fetchBoardMembers, fetchBoardsOfStock } from '#market-data/reference/boardMembers.ts'
import { fetchBoardMomentum } from '#market-data/reference/boardMomentum.ts'
import {
  fetchBoardMoneyFlow,
  fetchBoardMoneyFlowHistory,
  type BoardKind,
} from '#market-data/reference/boardMoneyFlow.ts'
import { fetchLimitList } from '#market-data/reference/fetchLimitList.ts'
import { fetchScreenerDataset, normalizeScreenerItems } from '#market-data/reference/market-wide/screener.ts'

/** What the stock picker and the market panels ask of the data service. */
export const marketDataApi = {
  fetchQuotes: ({ securities, signal }: { securities: readonly Security[]; signal?: AbortSignal }) =>
    fetchWatchlistQuotesWithFallback(securities, signal),
  fetchPickerCategories,
  getPickerCategoriesSnapshot,
  // The params go on whole, and their signal is passed a second time as the separate argument that
  // the function takes.
  fetchPickerCatalog: (params: Parameters<typeof fetchCategoryInstruments>[0] & { signal?: AbortSignal }) =>
    fetchCategoryInstruments(params, params.signal),
  searchPickerCatalogGroups: searchCatalogScopes,
  fetchBoardMoneyFlow: ({ kind, window }: { kind: BoardKind; window: number }) => fetchBoardMoneyFlow(kind, window),
  // Days and limit are both plain numbers, so swapping them here would still compile.
  fetchBoardRotation: ({ kind, days, limit }: { kind: BoardKind; days: number; limit: number }) =>
    fetchBoardMoneyFlowHistory(kind, days, limit),
  fetchBoardMomentum,
  fetchBoardDetailSnapshot,
  fetchIndustryStocks: fetchBoardMembers,
  fetchConceptStocks: fetchBoardMembers,
  fetchBoardsOfStock,
  // Keeps just the normalised items of the dataset; a failed read rejects before any are
  // normalised.
  fetchScreener: async ({ tradeDate }: { tradeDate: string }) => ({
    items: normalizeScreenerItems((await fetchScreenerDataset(tradeDate)).items),
  }),
  // The date handed back is the one the caller asked for, not one read from the answer.
  fetchLimitList: async ({ tradeDate }: { tradeDate: string }) => ({
    items: await fetchLimitList(tradeDate),
    tradeDate,
  }),
}
