// The final figures of the mainland's markets that the daily review shows.
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { nullableNumbers, recordReader } from '#market-data/reference/columns.ts'
import { readHsgtFlow } from '#market-data/reference/market-wide/connect.ts'
import { fetchIndexDailyWithFallback, readMarketDailyInfo } from '#market-data/reference/market-wide/marketDays.ts'
import { fetchScreenerRows, type ScreenerItem } from '#market-data/reference/market-wide/screener.ts'
import { fetchReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { northboundMetricOf } from '#packages/core/markets/northboundMetricOf.ts'
import { latestSettledTradeDate, reviewTradeDateOf } from '#packages/core/markets/settledDays.ts'
import {
  compactTradeDate,
  dashedTradeDate,
  shiftDateText,
  tradeDateKeyOfTime,
} from '#packages/core/markets/zones/tradeDates.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { cachedReviewFetch, cachedWhenComplete, REVIEW_CACHE_TTL_MS } from './reviewCache.ts'

const YUAN_PER_YI = 100_000_000
const MILLIONS_PER_YI = 100
const FUND_FLOW_DAYS = 20
/** Reaches over the longest holiday. */
const MAX_FUND_FLOW_READS = 3 * FUND_FLOW_DAYS
const FUND_FLOW_READS_AT_ONCE = 6
const NORTHBOUND_DAYS = 30
const TOTALS_LOOK_BACK_DAYS = 12
const INDEX_LOOK_BACK_DAYS = 70
const SPARK_DAYS = 20

/** The indices of the market step, in their order. */
export const REVIEW_INDEX_LIST = reviewMarketProfile('CN').indices

const yi = (column: string) => (row: ReferenceRow) => {
  const yuan = numberOrNull(row[column])
  return yuan === null ? null : roundTo(yuan / YUAN_PER_YI, 2)
}

/** One day of the whole market's money flow, in hundred millions and in percent. */
const readFundFlow = recordReader({
  netAmount: yi('net_amount'),
  buyElgAmount: yi('buy_elg_amount'),
  buyLgAmount: yi('buy_lg_amount'),
  buyMdAmount: yi('buy_md_amount'),
  buySmAmount: yi('buy_sm_amount'),
  ...nullableNumbers({
    netAmountRate: 'net_amount_rate',
    buyElgAmountRate: 'buy_elg_amount_rate',
    buyLgAmountRate: 'buy_lg_amount_rate',
    buyMdAmountRate: 'buy_md_amount_rate',
    buySmAmountRate: 'buy_sm_amount_rate',
  }),
})

export type MarketFundFlow = ReturnType<typeof toFundFlow>

export interface MarketDailyTotals {
  tradeDate: string
  /** In hundred millions. */
  floatMvYi: number | null
  /** Null unless both exchanges have told theirs. */
  upCount: number | null
  downCount: number | null
}

let screenerRequest: Promise<ScreenerItem[]> | undefined
onStartFresh(() => (screenerRequest = undefined))

/** Names the latest settled day in the keys of cached figures. */
export function settledTradeDateKey(): string {
  return compactTradeDate(latestSettledTradeDate()) || 'settled'
}

/** The trade date that a review date stands for, or the latest settled one for a text that is no date. */
export function resolveReviewTradeDate(date: string, timeMs = Date.now()): string {
  return reviewTradeDateOf(date, timeMs) || latestSettledTradeDate(timeMs)
}

export function marketOverviewCacheKey(date: string): string {
  return `review:market-overview:eod-daily:${compactTradeDate(date) || 'settled'}`
}

/** The last 20 days up to the date, oldest first. A failed read ends the list, and is tried again next time. */
export function fetchMarketFundFlows(date?: string): Promise<MarketFundFlow[]> {
  const key = `review:fund-flows:mkt-dc:${compactTradeDate(date ?? '') || settledTradeDateKey()}`
  return cachedWhenComplete(key, REVIEW_CACHE_TTL_MS, async () => {
    const start = dashedTradeDate(date ?? '') || today()
    const flows: MarketFundFlow[] = []
    for (let back = 0; back < MAX_FUND_FLOW_READS && flows.length < FUND_FLOW_DAYS; back += FUND_FLOW_READS_AT_ONCE) {
      const days = Array.from({ length: FUND_FLOW_READS_AT_ONCE }, (_, index) => shiftDateText(start, -back - index))
      const reads = days.map((day) => fetchReferenceDataset('moneyflow_mkt_dc', day).catch(() => undefined))
      for (const [index, rows] of (await Promise.all(reads)).entries()) {
        if (!rows) return { value: flows.toReversed(), isComplete: false }
        if (rows[0]) flows.push(toFundFlow(rows[0], days[index]!, rows.length))
      }
    }
    return { value: flows.slice(0, FUND_FLOW_DAYS).toReversed(), isComplete: true }
  })
}

/** The last 30 days, oldest first. */
export async function fetchNorthboundFlows() {
  if (!hasEditionFeature('northbound')) return []
  return cachedWhenComplete(`review:north-flows:${settledTradeDateKey()}`, REVIEW_CACHE_TTL_MS, async () => {
    const rows = await readHsgtFlow().catch(() => undefined)
    const days = (rows ?? []).flatMap(({ tradeDate, northMoney }) => {
      const metric = northboundMetricOf(tradeDate)
      const amount = northMoney === null ? null : roundTo(northMoney / MILLIONS_PER_YI, 2)
      return tradeDate ? { tradeDate: dashedTradeDate(tradeDate) || tradeDate, northMoney: amount, metric } : []
    })
    return { value: days.slice(-NORTHBOUND_DAYS), isComplete: rows !== undefined }
  })
}

/** What both exchanges say about their latest day up to the date. Null when neither says anything. */
export function fetchMarketDaily(date?: string): Promise<MarketDailyTotals | null> {
  const end = dashedTradeDate(date ?? '')
  return cachedWhenComplete(`review:market-daily:${end || 'latest'}`, REVIEW_CACHE_TTL_MS, async () => {
    const endDate = end || today()
    const startDate = shiftDateText(endDate, -TOTALS_LOOK_BACK_DAYS)
    const read = (exchange: 'SSE' | 'SZSE') =>
      readMarketDailyInfo(exchange, compactTradeDate(startDate), compactTradeDate(endDate)).catch(() => undefined)
    const exchanges = await Promise.all([read('SSE'), read('SZSE')])
    const [shanghai, shenzhen] = exchanges.map((rows) => latestTotals(rows ?? []))
    const isComplete = exchanges.every(Boolean)
    const leading = shanghai ?? shenzhen
    if (!leading) return { value: null, isComplete }
    const hasBoth = shanghai !== undefined && shenzhen !== undefined
    const value = {
      tradeDate: dashedTradeDate(leading.tradeDate),
      floatMvYi: sumOf(shanghai?.floatMv, shenzhen?.floatMv),
      upCount: hasBoth ? sumOf(shanghai.upCount, shenzhen.upCount) : null,
      downCount: hasBoth ? sumOf(shanghai.downCount, shenzhen.downCount) : null,
    }
    return { value, isComplete }
  })
}

/** The indices of the market step with their last closes. One that has no rows is left out. */
export async function fetchReviewIndexCards(date: string) {
  const end = dashedTradeDate(date)
  if (!end) return []
  const start = shiftDateText(end, -INDEX_LOOK_BACK_DAYS)
  const cards = await Promise.all(
    REVIEW_INDEX_LIST.map(async (index) => {
      const rows = await fetchIndexDailyWithFallback(index.code, compactTradeDate(start), compactTradeDate(end))
      const last = rows.at(-1)
      if (!last) return []
      const spark = rows.slice(-SPARK_DAYS).map(({ close }) => close)
      return {
        ...index,
        price: last.close,
        changePercent: last.pctChg,
        spark,
        asOfDate: dashedTradeDate(last.tradeDate),
      }
    }),
  )
  return cards.flat()
}

export async function fetchReviewScreener(date?: string): Promise<ScreenerItem[]> {
  const tradeDate = compactTradeDate(date ?? '')
  if (!tradeDate) return fetchEodScreener()
  const load = async () => (await marketDataApi.fetchScreener({ tradeDate })).items
  return cachedReviewFetch(`review:screener:${tradeDate}`, REVIEW_CACHE_TTL_MS, load)
}

/** The rows of the latest settled day. They are large, so the page reads them once at a time, whatever the key. */
export function fetchEodScreener(): Promise<ScreenerItem[]> {
  return cachedReviewFetch(`review:screener:eod:${settledTradeDateKey()}`, REVIEW_CACHE_TTL_MS, () => {
    screenerRequest ??= fetchScreenerRows().finally(() => (screenerRequest = undefined))
    return screenerRequest
  })
}

/** The boards' money flows over some trade days, in hundred millions. */
export async function fetchReviewBoardFlows(kind: BoardKind, window: number) {
  const { boards, tradeDate, source, partial, dataDays } = await marketDataApi.fetchBoardMoneyFlow({ kind, window })
  return boards.map(({ code, name, netAmount, memberCount, netBuyAmount, netSellAmount }) => ({
    id: code,
    name,
    netInflow: netAmount,
    memberCount,
    netBuyAmount,
    netSellAmount,
    tradeDate,
    source,
    partial,
    dataDays,
    upRatio: undefined,
  }))
}

function today(): string {
  return dashedTradeDate(tradeDateKeyOfTime(Date.now()))
}

function toFundFlow(row: ReferenceRow, tradeDate: string, rowCount: number) {
  const facts = { amountUnit: '亿元', source: 'tushare-moneyflow_mkt_dc', rowCount } as const
  return { tradeDate, ...readFundFlow(row), ...facts }
}

type ExchangeRow = Awaited<ReturnType<typeof readMarketDailyInfo>>[number]

/** The exchange's own total of its latest day, among the totals of its boards. Rows are oldest first. */
function latestTotals(rows: readonly ExchangeRow[]): ExchangeRow | undefined {
  return rows.findLast(({ tsCode }) => tsCode.endsWith('_MARKET')) ?? rows.at(-1)
}

/** A missing part counts as 0, unless both are missing. */
function sumOf(a?: number, b?: number): number | null {
  const known = [a, b].filter(isFiniteNumber)
  return known.length === 0 ? null : known.reduce((sum, value) => sum + value, 0)
}
