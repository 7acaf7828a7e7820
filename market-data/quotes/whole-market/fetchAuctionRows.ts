import { fetchReferenceDataset, toTradeDate } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS, dayOfDateKey, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const BEIJING_OFFSET_MS = 8 * HOUR_MS
/** From 09:25 to before 09:41 the opening auction's rows are still coming in. */
const WINDOW_MINUTES = { first: 9 * 60 + 25, end: 9 * 60 + 41 }
const UNSETTLED_LIFETIME_MS = 20_000
const SETTLED_LIFETIME_MS = 600_000
const MAX_CACHED_DATES = 6

const cache = new Map<string, { rows: ReferenceRow[]; expiresAt: number }>()
const readsUnderWay = new Map<string, Promise<ReferenceRow[]>>()

onStartFresh(() => {
  cache.clear()
  readsUnderWay.clear()
})

/** The result of the opening call auction of every stock on a trade date. */
export async function fetchAuctionRows(tradeDate: string, clock = () => Date.now()): Promise<ReferenceRow[]> {
  const date = toTradeDate(tradeDate)
  const cached = cache.get(date)
  if (cached && cached.expiresAt > clock()) return cached.rows
  const read = readsUnderWay.get(date) ?? readRows(date, clock).finally(() => readsUnderWay.delete(date))
  readsUnderWay.set(date, read)
  return read
}

export function isAuctionWindowNow(tradeDate: string, nowMs = Date.now()): boolean {
  const minute = (nowMs + BEIJING_OFFSET_MS - dayOfDateKey(tradeDate) * DAY_MS) / MINUTE_MS
  return minute >= WINDOW_MINUTES.first && minute < WINDOW_MINUTES.end
}

async function readRows(date: string, clock: () => number): Promise<ReferenceRow[]> {
  const rows = await fetchReferenceDataset('stk_auction', date)
  const isSettled = rows.length > 0 && !isAuctionWindowNow(date, clock())
  cache.set(date, { rows, expiresAt: clock() + (isSettled ? SETTLED_LIFETIME_MS : UNSETTLED_LIFETIME_MS) })
  for (const oldest of cache.keys()) if (cache.size > MAX_CACHED_DATES) cache.delete(oldest)
  return rows
}
