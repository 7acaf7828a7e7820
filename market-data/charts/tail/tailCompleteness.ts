// Whether a chart of days or longer lacks the period of the instrument's quote, and the daily bar that a quote can
// stand in for until the service has it.
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { resolveSessionDate } from '#packages/core/markets/sessions/resolveSessionDate.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS, dayOfDateKey, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'

const QUOTE_FACT_ORIGIN = 'quote-snapshot'
const QUOTE_FUTURE_TOLERANCE_MS = 5 * MINUTE_MS
/** A quote that was taken longer before the close cannot stand for the finished day. */
const CLOSE_QUOTE_TOLERANCE_MS = 3 * MINUTE_MS

export type TailFinding = 'missing-period' | 'missing-day' | 'provisional-outdated'

export interface TailQuote extends Pick<Quote, 'price' | 'open' | 'high' | 'low' | 'volume' | 'turnover'> {
  time: number
  /** False when the day's figures are in doubt, or older than the price. */
  usableForBar: boolean
}

interface TailCheck {
  candles: readonly Candle[]
  timeframe: string
  symbol: StockInfo
  quote: TailQuote
  now: number
}

export function toTailQuote(quote: Quote): TailQuote {
  const { timestamp = 0, priceOnly, quality } = quote
  const isInDoubt = quality === 'stale' || quality === 'warming' || quality === 'rejected'
  return { ...quote, time: timestamp, usableForBar: !priceOnly && !isInDoubt }
}

/** Only markets whose trading day is a date in Beijing are checked. Elsewhere a quote's date does not tell its bar. */
export function isCompletenessChecked(symbol: StockInfo, timeframe: string): boolean {
  const isCheckedMarket = hasQuoteBars(symbol) || symbol.market === 'FUTURES'
  return isCheckedMarket && (timeframe === '1d' || calendarPeriodOf(timeframe) !== undefined)
}

export function checkTailPeriodCompleteness({ candles, timeframe, symbol, quote, now }: TailCheck): TailFinding | null {
  const last = candles.at(-1)
  if (!last || !isCompletenessChecked(symbol, timeframe)) return null
  if (!isPositive(quote.time) || quote.time > now + QUOTE_FUTURE_TOLERANCE_MS) return null
  const quoteDay = tradingDayOf(quote, symbol)
  const barDay = tradingScheduleOf(symbol).dayOfDailyBar(last.time)
  const period = calendarPeriodOf(timeframe)
  if (period) return periodStartDay(barDay, period) < periodStartDay(quoteDay, period) ? 'missing-period' : null
  if (barDay < quoteDay) return 'missing-day'
  const isOutdated = last._factOrigin === QUOTE_FACT_ORIGIN && (last._factUpdatedAt ?? 0) < quote.time
  return barDay === quoteDay && isOutdated ? 'provisional-outdated' : null
}

/** Returns null unless the quote describes a day's trading. Any bar from the service replaces the one built here. */
export function buildProvisionalDailyBar(input: { symbol: StockInfo; quote: TailQuote; now?: number }): Candle | null {
  const { symbol, quote, now } = input
  const { time: quotedAt, price, open, high, low, volume, turnover } = quote
  if (!hasQuoteBars(symbol) || !quote.usableForBar || !isPositive(quotedAt)) return null
  if (!isPositive(price) || !isPositive(open) || !isPositive(high) || !isPositive(low) || !isPositive(turnover)) {
    return null
  }

  // The day's own hours decide, so that a half day has its early close and a holiday gets no bar.
  const schedule = tradingScheduleOf(symbol)
  const day = tradingDayOf(quote, symbol)
  const windows = schedule.windowsOf(day)
  if (!windows[0] || quotedAt < windows[0].startMs) return null
  const closeMs = windows.at(-1)!.endMs
  if (now !== undefined && now >= closeMs && quotedAt < closeMs - CLOSE_QUOTE_TOLERANCE_MS) return null

  const time = schedule.dailyBarTime(day)
  const isIndex = symbol.type === 'index'
  return {
    time,
    startTime: time,
    endTime: time + DAY_MS,
    timeLabel: 'open',
    open,
    high: Math.max(high, open, price),
    low: Math.min(low, open, price),
    close: price,
    volume: !isIndex && isPositive(volume) ? volume : 0,
    ...(!isIndex && { turnover }),
    _factRevision: 0,
    _factState: 'provisional',
    _factOrigin: QUOTE_FACT_ORIGIN,
    _factPlane: 'cache',
    _factUpdatedAt: quotedAt,
  }
}

function hasQuoteBars({ market }: StockInfo): boolean {
  return isAShareMarket(market) || market === 'CSI' || market === 'HK'
}

function tradingDayOf({ time }: TailQuote, { market, code }: StockInfo): Day {
  return dayOfDateKey(resolveSessionDate(time, market, code))
}

function isPositive(value: number | null): value is number {
  return isFiniteNumber(value) && value > 0
}
