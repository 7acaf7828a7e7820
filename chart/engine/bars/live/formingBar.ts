import { isValidPrice } from '#chart/engine/bars/validBars.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { baseTimeframeOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

/** The price of a closing auction is stamped at the session's end or a few seconds later. */
const AUCTION_GRACE_MS = MINUTE_MS

/** Whether a quote holds a usable price. Feeds send 0 for "no trade yet", but negative prices are real. */
export function isQuotePrice(price: number | null | undefined): price is number {
  return !!price && isValidPrice(price)
}

/**
 * Returns the bar updated by a quote of its period, or undefined when the quote is stale or changes nothing. A
 * timestamp of 0 means unknown.
 */
export function barAfterQuote(bar: Candle, price: number, timestamp: number): Candle | undefined {
  const quotedAt = timestamp > 0 ? timestamp : bar._quoteTimestamp
  if (timestamp > 0 && timestamp < (bar._quoteTimestamp ?? 0)) return undefined
  const high = Math.max(bar.high, price)
  const low = Math.min(bar.low, price)
  if (price === bar.close && high === bar.high && low === bar.low && quotedAt === bar._quoteTimestamp) return undefined
  return { ...bar, close: price, high, low, _quoteTimestamp: quotedAt }
}

/**
 * A tick only moves the close and widens the range. Any other change is a revision, which can affect gaps and marks
 * far from the bar.
 */
export function candleChangeNeedsFullRedraw(before: Candle, after: Candle): boolean {
  return after.open !== before.open || after.high < before.high || after.low > before.low
}

/** Bars of a day or more go by trading date, so the night of a futures market counts for the next day. */
export function isQuoteInBar(
  bar: Candle,
  quoteTime: number,
  instrument: SessionInstrument,
  timeframe: string,
): boolean {
  const schedule = tradingScheduleOf(instrument)
  if (baseTimeframeOf(timeframe) === '1d') {
    const firstDay = schedule.dayOfDailyBar(bar.time)
    const day = schedule.tradingDayOf(quoteTime)
    if (day <= firstDay || timeframe === '1d') return day === firstDay
    return day <= schedule.tradingDayOf(barCloseTime(instrument, timeframe, bar.time) - 1)
  }

  const startMs = bar.startTime ?? bar.time
  const endMs = bar.endTime ?? barCloseTime(instrument, timeframe, startMs)
  if (quoteTime < endMs) return quoteTime >= startMs
  const endsSession = () => barAt(schedule, endMs, 1).startMs > quoteTime
  return quoteTime - endMs < AUCTION_GRACE_MS && endsSession()
}
