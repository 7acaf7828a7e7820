// What the market says about the stocks that a review watches. Everything is kept by `reviewSymbolKey`, so that a stock
// is found however a source writes its symbol.
import { fetchRank } from '#features/watchlist/resonance/queryResonanceBatch.ts'
import { cachedWhenComplete, REVIEW_CACHE_TTL_MS } from '#market-data/end-of-day/reviewCache.ts'
import { fetchReviewScreener } from '#market-data/end-of-day/endOfDayReaders.ts'
import { fetchDragonBoard } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { fetchReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { mainNetOf, readMoneyFlowRow } from '#market-data/reference/trading/tradingStatistics.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { reviewMarketProfile, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import type { MountedResonanceIndicator } from '#packages/core/analysis/resonance.ts'
import { compactTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { MAX_DRAGON_ROWS, type DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { SourceReads } from './failures.ts'
import type { Loaded } from './useReviewData.ts'

export type Votes = Awaited<ReturnType<typeof fetchRank>>['items'][number]

export interface Fundamentals {
  peTtm: number | null
  pb: number | null
  turnoverRate: number | null
  volumeRatio: number | null
  industry: string
}

/** What the filter of the stock step looks at. Market values are in ten thousands. */
export interface FilterFacts {
  name: string
  listingBoard: string
  listDate: string | null
  circMv: number | null
  turnoverRate: number | null
  pctChg: number | null
}

type ByStock<Value> = ReadonlyMap<string, Value>

export interface ConvergeFacts {
  resonance: ByStock<Votes>
  fundamentals: ByStock<Fundamentals>
  filterFacts: ByStock<FilterFacts>
  limitRows: ByStock<LimitListRow>
  /** Without the day's list, nobody knows whether a stock closed at its limit. */
  limitLoaded: boolean
  dragonCodes: ReadonlySet<string>
  /** What the large orders of the day bought, less what they sold, in ten thousands. */
  latestMoneyflowWan: ByStock<number>
}

export const NO_CONVERGE_FACTS: ConvergeFacts = {
  resonance: new Map(),
  fundamentals: new Map(),
  filterFacts: new Map(),
  limitRows: new Map(),
  limitLoaded: false,
  dragonCodes: new Set(),
  latestMoneyflowWan: new Map(),
}

interface FactsRequest {
  items: readonly WatchItem[]
  market: ReviewMarket
  /** The day of the figures, "YYYY-MM-DD". */
  tradeDate: string
  timeframe: string
  mountedIndicators: readonly MountedResonanceIndicator[]
  threshold: number
}

/** A source that fails leaves its part empty, and is named. */
export async function loadConvergeFacts(request: FactsRequest): Promise<Loaded<ConvergeFacts>> {
  const { items, market, tradeDate } = request
  const reads = new SourceReads()
  const offered = new Set<string>(reviewMarketProfile(market).convergeSignals)
  const read = async <Value>(signal: string, load: () => Promise<Value>): Promise<Value | undefined> => {
    return offered.has(signal) && items.length > 0 ? reads.read(signal, load) : undefined
  }
  const [resonance, screener, limits, dragonCodes, moneyflow] = await Promise.all([
    read('resonance', () => readVotes(request)),
    read('fundamental', () => fetchReviewScreener(tradeDate)),
    read('limitUp', () => readLimitList(tradeDate)),
    read('dragon', () => readDragonCodes(tradeDate)),
    read('moneyflow', () => readMoneyflow(tradeDate)),
  ])
  const listed = (screener ?? []).map((row) => [reviewSymbolKey(row.code), row] as const)
  const value: ConvergeFacts = {
    resonance: resonance ?? new Map(),
    fundamentals: new Map(listed),
    filterFacts: new Map(listed),
    limitRows: new Map((limits ?? []).map((row) => [reviewSymbolKey(row.tsCode), row])),
    limitLoaded: (limits ?? []).length > 0,
    dragonCodes: dragonCodes ?? new Set(),
    latestMoneyflowWan: moneyflow ?? new Map(),
  }
  // What has not come out yet is asked for again. Other markets have no such lists.
  const isLate = limits?.length === 0 || dragonCodes?.size === 0 || moneyflow?.size === 0
  return { value, failures: reads.failures, isLate }
}

/** The stocks that touched their limit on that day. An empty list has not come out yet, and is asked for again. */
export function readLimitList(tradeDate: string): Promise<LimitListRow[]> {
  return cachedWhenComplete(`review:limit-list:${compactTradeDate(tradeDate)}`, REVIEW_CACHE_TTL_MS, async () => {
    const { items } = await marketDataApi.fetchLimitList({ tradeDate })
    return { value: items, isComplete: items.length > 0 }
  })
}

/** The Dragon-Tiger list of that day. */
export function readDragonBoard(tradeDate: string): Promise<DragonBoardEntry[]> {
  return cachedWhenComplete(`review:dragon-board:${tradeDate}`, REVIEW_CACHE_TTL_MS, async () => {
    const { data } = await fetchDragonBoard('daily', { asOf: tradeDate, limit: MAX_DRAGON_ROWS })
    return { value: data.items, isComplete: data.items.length > 0 }
  })
}

async function readVotes(request: FactsRequest): Promise<ByStock<Votes>> {
  const { items, timeframe, mountedIndicators, threshold } = request
  const instruments = items.map((item) => ({ ...watchItemToInstrument(item), key: reviewSymbolKey(item.symbol) }))
  const ranked = await fetchRank(instruments, { timeframe, mountedIndicators, threshold })
  return new Map(ranked.items.map((votes) => [votes.symbol, votes]))
}

async function readDragonCodes(tradeDate: string): Promise<ReadonlySet<string>> {
  const entries = await readDragonBoard(tradeDate)
  return new Set(entries.map(({ subject }) => reviewSymbolKey(subject.symbol || subject.subjectId)))
}

/** One read tells the flows of all stocks, however many are watched. */
function readMoneyflow(tradeDate: string): Promise<ByStock<number>> {
  return cachedWhenComplete(`review:converge:mf:${tradeDate}`, REVIEW_CACHE_TTL_MS, async () => {
    const rows = await fetchReferenceDataset('moneyflow', tradeDate)
    const flows = rows.flatMap((row): [string, number][] => {
      const mainNet = mainNetOf(readMoneyFlowRow(row))
      return mainNet === null ? [] : [[reviewSymbolKey(trimmedText(row['ts_code'])), mainNet]]
    })
    return { value: new Map(flows), isComplete: flows.length > 0 }
  })
}
