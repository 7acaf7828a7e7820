// The Stock Connect between the mainland and Hong Kong.
import { readCached } from '#market-data/facade/marketSnapshotCache.ts'
import {
  dateDaysAgo,
  nullableNumbers,
  oldestFirst,
  orNothing,
  recordReader,
  text,
} from '#market-data/reference/columns.ts'
import { findLatestDay, RECENT_DAYS } from '#market-data/reference/recentDays.ts'
import { fetchReferenceDataset, queryReferenceDataset, toTradeDate } from '#market-data/reference/referenceClient.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const FLOW_DAYS = 90
/** The lists come out once a day. */
const TOP10_LIFETIME_MS = 10 * 60_000
const COOLDOWN_MS = 15_000
/** Both channels have a list of ten, and the largest need not stand first. */
const LEAST_ROWS = 40

const readFlowRow = recordReader({
  tradeDate: text('trade_date'),
  ...nullableNumbers({
    ggtSs: 'ggt_ss',
    ggtSz: 'ggt_sz',
    hgt: 'hgt',
    sgt: 'sgt',
    northMoney: 'north_money',
    southMoney: 'south_money',
  }),
})

/** Amounts are in yuan. Since the exchanges no longer tell buys and sells apart, they are null for newer days. */
export const readTop10Row = recordReader({
  tradeDate: text('trade_date'),
  tsCode: text('ts_code'),
  name: text('name'),
  marketType: text('market_type'),
  ...nullableNumbers({
    close: 'close',
    change: 'change',
    rank: 'rank',
    amount: 'amount',
    buy: 'buy',
    sell: 'sell',
    netAmount: 'net_amount',
  }),
})

export function fetchHsgtFlowWithFallback(startDate?: string, endDate?: string) {
  return orNothing(readHsgtFlow(startDate, endDate), 'moneyflow_hsgt')
}

/** Rejects when the service fails. */
export async function readHsgtFlow(startDate = dateDaysAgo(FLOW_DAYS), endDate = dateDaysAgo(0)) {
  const rows = await queryReferenceDataset('moneyflow_hsgt', { start_date: startDate, end_date: endDate })
  return oldestFirst(rows.map(readFlowRow))
}

export function fetchLatestHsgtTop10WithFallback(limit = 10, daysBack = RECENT_DAYS) {
  const load = async () => {
    const day = await findLatestDay('hsgt_top10', daysBack)
    return day && { tradeDate: day.tradeDate, items: largestOf(day.rows, limit) }
  }
  return readCached(`northbound:latest-top10:${limit}`, load, { ttlMs: TOP10_LIFETIME_MS, cooldownMs: COOLDOWN_MS })
}

/** Rejects when the service fails. */
export async function fetchHsgtTop10ByDateWithFallback(tradeDate: string) {
  const rows = await fetchReferenceDataset('hsgt_top10', tradeDate)
  return { tradeDate: toTradeDate(tradeDate), items: largestOf(rows, rows.length) }
}

function largestOf(rows: readonly ReferenceRow[], limit: number) {
  return rows
    .slice(0, Math.max(limit * 2, LEAST_ROWS))
    .map(readTop10Row)
    .sort((a, b) => (b.amount ?? 0) - (a.amount ?? 0))
    .slice(0, limit)
}
