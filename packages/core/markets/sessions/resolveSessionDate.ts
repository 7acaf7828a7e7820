import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { dateKeyOfDay, isWeekend, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { getFuturesSessionInfo, nightCloseMinute } from './futures/getFuturesSessionInfo.ts'
import { LOOK_AHEAD_DAYS } from './sessionWindows.ts'

/**
 * The "YYYY-MM-DD" of the trading day that a trade or quote belongs to: its date in the market's zone, but for a
 * futures night the next trading day. For the time of a daily bar use `TradingSchedule.dayOfDailyBar`.
 */
export function resolveSessionDate(timeMs: number, market: unknown, symbol?: unknown): string {
  const code = normalizeMarketCode(market, symbol)
  const zone = marketTimeZoneForMarket(code)
  const day = zonedDay(timeMs, zone)
  if (code !== 'FUTURES') return dateKeyOfDay(day)
  return dateKeyOfDay(shiftFuturesNightSessionDate(day, (timeMs - instantOnDay(day, 0, zone)) / MINUTE_MS, symbol))
}

/** `minute` may have a fraction. The closing print, stamped exactly at the night's end, still belongs to the night. */
export function shiftFuturesNightSessionDate(day: Day, minute: number, symbol: unknown): Day {
  const night = getFuturesSessionInfo(symbol)?.nightSegment
  if (!night) return day
  const evening = minute >= night.start ? day : day - 1
  const isInNight = minute + (day - evening) * MINUTES_PER_DAY <= nightCloseMinute(night)
  if (!isInNight || !isTradingDay(evening)) return day
  return evening === day || isWeekend(day) ? nextTradingDay(day) : day
}

function isTradingDay(day: Day): boolean {
  return !isWeekend(day) && isExchangeOpenOn('cn-stock', day)
}

function nextTradingDay(day: Day): Day {
  let ahead = 1
  while (ahead < LOOK_AHEAD_DAYS && !isTradingDay(day + ahead)) ahead++
  return day + ahead
}
