import type { WatchlistQuote } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'

const MARKETS_JUDGED_BY_DAY: readonly string[] = ['SH', 'SZ', 'BJ', 'CSI', 'FUTURES', ...OVERSEAS_MARKETS]
/** The clock that judges ticks slowly, and the service's may be ahead of it. */
const FUTURE_TOLERANCE_MS = 120_000

type JudgedQuote = Pick<WatchlistQuote, 'eventTime' | 'source' | 'isSuspended' | 'isPermissionDenied'>

/** Returns nothing for a quote that is as fresh as its market allows. */
export function quoteStaleness(
  stock: StockInfo,
  quote: JudgedQuote | null,
  nowMs = Date.now(),
): { asOfMs: number | null } | undefined {
  if (!quote || quote.isSuspended || quote.isPermissionDenied) return undefined
  const { eventTime = 0 } = quote
  const asOfMs = eventTime > 0 && eventTime <= nowMs + FUTURE_TOLERANCE_MS ? eventTime : null
  if (asOfMs && MARKETS_JUDGED_BY_DAY.includes(stock.market) && isOfEarlierDay(stock, asOfMs, nowMs)) return { asOfMs }
  return quote.source === 'history_fallback' && getMarketSessionStatus(stock, nowMs).open ? { asOfMs } : undefined
}

/** The current day is the last trading day that has opened, so Friday's close is not stale on Sunday. */
function isOfEarlierDay(stock: StockInfo, timeMs: number, nowMs: number): boolean {
  const schedule = tradingScheduleOf(stock)
  return schedule.tradingDayOf(timeMs) < schedule.lastOpenedDay(nowMs)
}
