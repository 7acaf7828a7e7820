import { isExchangeOpenOn } from './calendars/tradingDays.ts'
import type { SessionInstrument, SessionProfileId } from './sessions/SessionProfile.ts'
import { tradingScheduleOf, type TradingSchedule } from './sessions/TradingSchedule.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from './zones/days.ts'
import { BEIJING_TIME_ZONE, MARKET_TIME_ZONES, NEW_YORK_TIME_ZONE } from './zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from './zones/zoneOffset.ts'

interface SettlementRule {
  timeZone: string
  /** The local hour from which the figures of a trading day are final. 24 is the midnight after it. */
  settledHour: number
  /** The exchange whose calendar holds. Without one, every day is a trading day. */
  exchange?: SessionProfileId
}

/** When a day is final, by market. "GLOBAL" stands for what trades round the clock, whose days are those of UTC. */
export const SETTLEMENT_RULES = {
  CN: { timeZone: BEIJING_TIME_ZONE, settledHour: 19, exchange: 'cn-stock' },
  HK: { timeZone: MARKET_TIME_ZONES.HK, settledHour: 17, exchange: 'hk-stock' },
  US: { timeZone: NEW_YORK_TIME_ZONE, settledHour: 18, exchange: 'us-stock-rth' },
  GLOBAL: { timeZone: 'UTC', settledHour: 24 },
} as const satisfies Record<string, SettlementRule>

export type SettledMarket = keyof typeof SETTLEMENT_RULES

/** No exchange closes for longer. */
const MAX_CLOSED_DAYS = 30

/** The latest trade date of the market, "YYYY-MM-DD", whose figures are final at that time. */
export function latestSettledTradeDate(timeMs = Date.now(), market: SettledMarket = 'CN'): string {
  const { timeZone, settledHour } = SETTLEMENT_RULES[market]
  const today = zonedDay(timeMs, timeZone)
  const isTodaySettled = timeMs >= instantOnDay(today, settledHour * 60, timeZone)
  return dateKeyOfDay(latestTradingDay(market, isTodaySettled ? today : today - 1))
}

/**
 * The newest trading day of the market whose session has begun at that time, "YYYY-MM-DD". This is the date under review:
 * its plan is for the next session, so it stays the present one until that session begins.
 */
export function latestBegunTradeDate(timeMs = Date.now(), market: SettledMarket = 'CN'): string {
  const day =
    market === 'GLOBAL' ? zonedDay(timeMs, SETTLEMENT_RULES.GLOBAL.timeZone) : scheduleOf(market).lastOpenedDay(timeMs)
  return dateKeyOfDay(day)
}

/**
 * The mainland trade date that a review date stands for at that time: its own, or the latest one before it whose figures
 * are final. Empty when the text is no date.
 */
export function reviewTradeDateOf(date: string, timeMs = Date.now()): string {
  const day = dayOfDateKey(date)
  if (Number.isNaN(day)) return ''
  const settled = latestSettledTradeDate(timeMs)
  const own = dateKeyOfDay(latestTradingDay('CN', day))
  return own < settled ? own : settled
}

export function isMarketTradingDay(market: SettledMarket, date: string): boolean {
  const day = dayOfDateKey(date)
  return !Number.isNaN(day) && isOpenOn(market, day)
}

/** The trading day next to a date, or the date itself when it is no date. */
export function adjacentTradeDate(market: SettledMarket, date: string, direction: 1 | -1): string {
  const start = dayOfDateKey(date)
  if (Number.isNaN(start)) return date
  let day = start + direction
  while (Math.abs(day - start) < MAX_CLOSED_DAYS && !isOpenOn(market, day)) day += direction
  return dateKeyOfDay(day)
}

/** The trade date of an instrument's daily candle, which begins at midnight in its own market or in UTC. */
export function dailyBarDate(instrument: SessionInstrument, timeMs: number): string {
  return dateKeyOfDay(tradingScheduleOf(instrument).dayOfDailyBar(timeMs))
}

/** The instrument's daily candles up to the trade date, in their order. */
export function cutCandlesAtTradeDate<Bar extends { time: number }>(
  instrument: SessionInstrument,
  candles: readonly Bar[],
  tradeDate: string,
): Bar[] {
  return candles.filter(({ time }) => dailyBarDate(instrument, time) <= tradeDate)
}

function scheduleOf(market: Exclude<SettledMarket, 'GLOBAL'>): TradingSchedule {
  return tradingScheduleOf({ market: market === 'CN' ? 'SH' : market, type: 'stock' })
}

function isOpenOn(market: SettledMarket, day: Day): boolean {
  const rule: SettlementRule = SETTLEMENT_RULES[market]
  return !rule.exchange || isExchangeOpenOn(rule.exchange, day)
}

function latestTradingDay(market: SettledMarket, day: Day): Day {
  let found = day
  while (day - found < MAX_CLOSED_DAYS && !isOpenOn(market, found)) found--
  return found
}
