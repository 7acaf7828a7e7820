// What the market's clock says of a cached series: how long it counts as fresh, and whether it reaches the current
// session, so that a chart never opens on yesterday's bars during trading.
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { barAt, barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { isCnTradingDay } from '#packages/core/markets/calendars/tradingDays.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import { countBefore } from './candleFacts.ts'
import { timeframeClassOf } from './options.ts'

/** Minutes of the day on the A-share clock. Each span includes its last minute. */
const A_SHARE_SPANS = {
  marketHours: [9 * 60, 16 * 60 - 1],
  session: [9 * 60 + 15, 15 * 60 + 15],
  afterClose: [15 * 60, 18 * 60 - 1],
} as const
const FIRST_BAR_CLOSED_MINUTE = 9 * 60 + 31

/** How many of today's closed bars an A-share series may lack, by the minutes of its timeframe. */
const MISSING_BAR_TOLERANCE: Record<number, number> = { 1: 2, 5: 1, 15: 1 }

const A_SHARE_PERIOD_TTL_MS = {
  inSession: { daily: 2 * MINUTE_MS, weekly: 10 * MINUTE_MS, longer: 30 * MINUTE_MS },
  atRest: { daily: 6 * HOUR_MS, weekly: 12 * HOUR_MS, longer: DAY_MS },
}
const AFTER_CLOSE_TTL_MS = 30 * MINUTE_MS
const FAST_QUOTE_TTL_MS = 30 * SECOND_MS
/** The ages at which the newest bar of market FX is too old. */
const MAX_PERIOD_AGE_MS = { daily: 6 * HOUR_MS, weekly: DAY_MS, longer: 7 * DAY_MS }
const MIN_FX_AGE_LIMIT_MS = 15 * MINUTE_MS
const MIN_SESSION_AGE_LIMIT_MS = 5 * MINUTE_MS

/** Whether a sorted series may be served as the current one. */
export function coversCurrentSession(
  symbol: StockInfo,
  timeframe: string,
  bars: readonly Candle[],
  nowMs = Date.now(),
): boolean {
  const timeframeClass = timeframeClassOf(timeframe)
  if (followsAShareClock(symbol)) return timeframeClass !== 'intraday' || holdsTodaysBars(timeframe, bars, nowMs)
  const newest = bars.at(-1)
  if (!newest) return false

  const barMs = barMinutesOf(timeframe) * MINUTE_MS
  const isAgeJudged = symbol.market === 'FX'
  let ageLimitMs = 0
  if (timeframeClass === 'intraday') {
    ageLimitMs = isAgeJudged ? Math.max(barMs, MIN_FX_AGE_LIMIT_MS) : Math.max(2 * barMs, MIN_SESSION_AGE_LIMIT_MS)
  } else if (isAgeJudged) {
    ageLimitMs = MAX_PERIOD_AGE_MS[timeframeClass]
  }
  if (nowMs - newest.time < ageLimitMs) return true

  // However old the bar is, no newer one can exist until the market has traded after its end.
  const endMs = newest.endTime ?? barCloseTime(symbol, timeframe, newest.time)
  return nowMs < endMs || nowMs < barAt(tradingScheduleOf(symbol), endMs, 1).startMs
}

/** The open times of today's A-share bars that have closed by now. */
export function expectedAShareBarOpenTimes(nowMs: number, timeframe: string): number[] {
  if (timeframeClassOf(timeframe) !== 'intraday' || !isCnTradingDay(nowMs)) return []
  const today = zonedDay(nowMs, BEIJING_TIME_ZONE)
  const { starts, ends } = barsOfDay(tradingScheduleOf({ market: 'SH' }), today, barMinutesOf(timeframe))
  return [...starts].filter((_, i) => ends[i]! <= nowMs)
}

/** How long a cached series counts as fresh. */
export function resolveCacheTtlMs(symbol: StockInfo, timeframe: string, nowMs = Date.now()): number {
  const timeframeClass = timeframeClassOf(timeframe)
  if (followsAShareClock(symbol)) return aShareClockTtlMs(timeframe, nowMs)
  if (timeframeClass === 'daily') {
    const { open, reason } = getMarketSessionStatus(symbol, nowMs)
    return A_SHARE_PERIOD_TTL_MS[open || reason === 'closed' ? 'inSession' : 'atRest'].daily
  }
  if (timeframeClass !== 'intraday') return aShareClockTtlMs(timeframe, nowMs)
  if (symbol.market === 'FX') return FAST_QUOTE_TTL_MS
  return intradayTtlMs(timeframe, { hours: 5 * MINUTE_MS, halfHour: 2 * MINUTE_MS })
}

export function aShareClockTtlMs(timeframe: string, nowMs = Date.now()): number {
  const timeframeClass = timeframeClassOf(timeframe)
  if (timeframeClass === 'intraday') {
    if (!isInAShareSpan('marketHours', nowMs)) return HOUR_MS
    return intradayTtlMs(timeframe, { hours: 10 * MINUTE_MS, halfHour: 3 * MINUTE_MS })
  }
  if (isInAShareSpan('afterClose', nowMs)) return AFTER_CLOSE_TTL_MS
  return A_SHARE_PERIOD_TTL_MS[isInAShareSpan('session', nowMs) ? 'inSession' : 'atRest'][timeframeClass]
}

export function followsAShareClock({ market }: StockInfo): boolean {
  return isAShareMarket(market) || market === 'CSI'
}

/** The lunch break and the minutes after the close do not count. */
export function isTradingNow(symbol: StockInfo): boolean {
  return getMarketSessionStatus(symbol).reason === 'open'
}

function holdsTodaysBars(timeframe: string, bars: readonly Candle[], nowMs: number): boolean {
  if (!isCnTradingDay(nowMs) || zonedMinute(nowMs, BEIJING_TIME_ZONE) < FIRST_BAR_CLOSED_MINUTE) return true
  const midnightMs = tradingScheduleOf({ market: 'SH' }).dailyBarTime(zonedDay(nowMs, BEIJING_TIME_ZONE))
  const present = new Set(bars.slice(countBefore(bars, midnightMs)).map(({ time }) => time))
  const expected = expectedAShareBarOpenTimes(nowMs, timeframe)
  if (expected.length === 0) return present.size > 0
  const missingCount = expected.filter((time) => !present.has(time)).length
  return present.has(expected.at(-1)!) && missingCount <= (MISSING_BAR_TOLERANCE[barMinutesOf(timeframe)] ?? 0)
}

function intradayTtlMs(timeframe: string, longBars: { hours: number; halfHour: number }): number {
  const id = normalizeTimeframe(timeframe)
  if (/\d[hH]$/.test(id)) return longBars.hours
  if (id === '30m') return longBars.halfHour
  return (id === '5m' || id === '15m' ? 45 : 30) * SECOND_MS
}

function isInAShareSpan(span: keyof typeof A_SHARE_SPANS, nowMs: number): boolean {
  const [first, last] = A_SHARE_SPANS[span]
  const minute = zonedMinute(nowMs, BEIJING_TIME_ZONE)
  return minute >= first && minute <= last && isCnTradingDay(nowMs)
}

/** The intraday view is made of one-minute bars. */
function barMinutesOf(timeframe: string): number {
  return intradayTimeframeMinutes(timeframe) ?? 1
}
