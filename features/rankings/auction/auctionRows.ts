// The results of the opening call auction, for all A-shares.
import { fetchAuctionRows, isAuctionWindowNow } from '#market-data/quotes/whole-market/fetchAuctionRows.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { isAShareStockCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { boardOfCode, inferPriceLimitPct } from '#packages/core/markets/priceLimits.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

/** When the opening orders are matched, in Beijing. */
const MATCH_MINUTE = 9 * 60 + 25
const TS_CODE = /^\d{6}\.(SH|SZ|BJ)$/
/** A limit is rounded to a cent, which moves that of the cheapest shares by this many percentage points at most. */
const LIMIT_TOLERANCE = 0.6

export interface AuctionRow {
  tsCode: string
  price: number
  preClose: number
  volume: number
  /** In percent. */
  changePct: number
  amount: number
  volumeRatio: number | null
  turnoverRate: number | null
  /** It trades without a price limit, after its listing or a long suspension. */
  noLimit: boolean
}

export type AuctionState =
  | { phase: 'loading' }
  | { phase: 'error'; detail: string }
  /** The day's match has no results yet. */
  | { phase: 'pending' }
  | { phase: 'empty'; date: string }
  | { phase: 'ready'; date: string; entries: readonly AuctionRow[] }

export const AUCTION_VIEWS = ['change', 'fall', 'volumeRatio', 'amount'] as const
export type AuctionView = (typeof AUCTION_VIEWS)[number]

const ORDERS: Record<AuctionView, (row: AuctionRow) => number> = {
  change: ({ changePct }) => -changePct,
  fall: ({ changePct }) => changePct,
  volumeRatio: ({ volumeRatio }) => -(volumeRatio ?? -Infinity),
  amount: ({ amount }) => -amount,
}

const GROUPS = {
  main: (code: string) => boardOfCode(code) === 'main',
  chiNext: (code: string) => boardOfCode(code) === 'chinext',
  star: (code: string) => boardOfCode(code) === 'star',
  bj: (code: string) => code.endsWith('.BJ'),
  sh: (code: string) => code.endsWith('.SH'),
  sz: (code: string) => code.endsWith('.SZ'),
}
export type MarketGroup = keyof typeof GROUPS
export const MARKET_GROUPS = Object.keys(GROUPS) as MarketGroup[]

/** Rows without a code, a price, a previous close or a volume are left out. */
export function normalizeAuctionRows(rows: readonly ReferenceRow[]): AuctionRow[] {
  return rows.flatMap((row) => {
    const tsCode = upperText(row['ts_code'])
    const price = numberOrNull(row['price'])
    const preClose = numberOrNull(row['pre_close'])
    const volume = numberOrNull(row['vol'])
    if (!TS_CODE.test(tsCode) || !isAShareStockCode(tsCode.slice(-2), tsCode)) return []
    // A share whose orders did not meet has a price of 0. Without both prices there is no change to rank by.
    if (!price || !preClose || volume === null) return []
    const changePct = ((price - preClose) / preClose) * 100
    return {
      tsCode,
      price,
      preClose,
      volume,
      changePct,
      amount: numberOrNull(row['amount']) ?? price * volume,
      volumeRatio: numberOrNull(row['volume_ratio']),
      turnoverRate: numberOrNull(row['turnover_rate']),
      noLimit: Math.abs(changePct) > 100 * inferPriceLimitPct(tsCode) + LIMIT_TOLERANCE,
    }
  })
}

/** The rows of the chosen markets in order. No market stands for all. */
export function arrangeAuction(rows: readonly AuctionRow[], view: AuctionView, groups: readonly MarketGroup[]) {
  const wanted = rows.filter(({ tsCode }) => groups.length === 0 || groups.some((group) => GROUPS[group](tsCode)))
  // A new share that has doubled says nothing about the day, so it takes no place among the changes.
  const ranksChanges = view === 'change' || view === 'fall'
  const ranked = ranksChanges ? wanted.filter(({ noLimit }) => !noLimit) : wanted.slice()
  const valueOf = ORDERS[view]
  ranked.sort((a, b) => (valueOf(a) === valueOf(b) ? 0 : valueOf(a) - valueOf(b)))
  return { count: wanted.length, excluded: wanted.length - ranked.length, ranked }
}

/** Today, or the last trading day before it. YYYY-MM-DD. */
function auctionDate(nowMs: number): string {
  let day = zonedDay(nowMs, BEIJING_TIME_ZONE)
  while (!isExchangeOpenOn('cn-stock', day)) day--
  return dateKeyOfDay(day)
}

export async function loadAuction(nowMs = Date.now()): Promise<AuctionState> {
  const date = auctionDate(nowMs)
  if (nowMs < matchTimeOf(date)) return { phase: 'pending' }
  const entries = normalizeAuctionRows(await fetchAuctionRows(date))
  if (entries.length > 0) return { phase: 'ready', date, entries }
  return isAuctionWindowNow(date, nowMs) ? { phase: 'pending' } : { phase: 'empty', date }
}

/** While results come in, and when a day has begun whose results are not shown, as after a computer's sleep. */
export function isAuctionDue(state: AuctionState, nowMs: number): boolean {
  const date = auctionDate(nowMs)
  if (isAuctionWindowNow(date, nowMs)) return true
  return nowMs >= matchTimeOf(date) && (state.phase === 'pending' || ('date' in state && state.date !== date))
}

function matchTimeOf(date: string): number {
  return instantOnDay(dayOfDateKey(date), MATCH_MINUTE, BEIJING_TIME_ZONE)
}
