import { queryReferenceDataset, toTradeDate } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS, dayOfDateKey, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const BEIJING_OFFSET_MS = 8 * HOUR_MS
/** From 09:25 to before 09:41 the opening auction's rows are still coming in. */
const WINDOW_MINUTES = { first: 9 * 60 + 25, end: 9 * 60 + 41 }
/** Shorter than the 20 s after which the auction board asks again. */
const UNSETTLED_LIFETIME_MS = 15_000
const SETTLED_LIFETIME_MS = 600_000
const MAX_CACHED_READS = 12

const cache = new Map<string, { rows: ReferenceRow[]; expiresAt: number }>()
const readsUnderWay = new Map<string, Promise<ReferenceRow[]>>()

onStartFresh(() => {
  cache.clear()
  readsUnderWay.clear()
})

/** The result of the opening call auction on a trade date: of one stock, or of every stock, which can take a second. */
export async function fetchAuctionRows(
  tradeDate: string,
  { tsCode }: { tsCode?: string } = {},
): Promise<ReferenceRow[]> {
  const date = toTradeDate(tradeDate)
  const key = `${date}|${tsCode ?? ''}`
  const cached = cache.get(key)
  if (cached && cached.expiresAt > Date.now()) return cached.rows
  const read = readsUnderWay.get(key) ?? readRows(key, date, tsCode).finally(() => readsUnderWay.delete(key))
  readsUnderWay.set(key, read)
  return read
}

export function isAuctionWindowNow(tradeDate: string, nowMs = Date.now()): boolean {
  const minute = (nowMs + BEIJING_OFFSET_MS - dayOfDateKey(tradeDate) * DAY_MS) / MINUTE_MS
  return minute >= WINDOW_MINUTES.first && minute < WINDOW_MINUTES.end
}

async function readRows(key: string, date: string, tsCode: string | undefined): Promise<ReferenceRow[]> {
  const rows = await queryReferenceDataset('stk_auction', { ts_code: tsCode, trade_date: date })
  const isSettled = rows.length > 0 && !isAuctionWindowNow(date)
  cache.set(key, { rows, expiresAt: Date.now() + (isSettled ? SETTLED_LIFETIME_MS : UNSETTLED_LIFETIME_MS) })
  for (const oldest of cache.keys()) if (cache.size > MAX_CACHED_READS) cache.delete(oldest)
  return rows
}
