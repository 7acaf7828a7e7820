// The market's clock, as the charts ask it.
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

/** The service needs a moment after a session's end to give its last bar the final values. */
const FINAL_VALUES_MS = 3 * MINUTE_MS

/** Whether the instrument trades at that time. The status's flag `open` is no such test: it may outlast the close. */
export function isOpenAt(symbol: SessionInstrument, timeMs: number): boolean {
  return getMarketSessionStatus(symbol, timeMs).reason === 'open'
}

/** Whether the instrument's newest bar can still change. */
export function isMarketInSession(symbol: SessionInstrument): boolean {
  const nowMs = Date.now()
  return isOpenAt(symbol, nowMs) || isOpenAt(symbol, nowMs - FINAL_VALUES_MS)
}

/**
 * Returns how many bars have begun after `sinceMs`. Bars of a day or more are counted by the calendar, which gives a
 * few too many. The counting stops soon after `limit`.
 */
export function countBarsSince(symbol: SessionInstrument, timeframe: string, sinceMs: number, limit: number): number {
  const nowMs = Date.now()
  const minutes = intradayTimeframeMinutes(timeframe)
  if (minutes === null) return Math.max(0, Math.ceil((nowMs - sinceMs) / (getMinutes(timeframe) * MINUTE_MS)))
  const schedule = tradingScheduleOf(symbol)
  const today = schedule.tradingDayOf(nowMs)
  let count = 0
  for (let day = schedule.tradingDayOf(sinceMs); day <= today && count <= limit; day++) {
    for (const startMs of barsOfDay(schedule, day, minutes).starts)
      count += Number(startMs > sinceMs && startMs <= nowMs)
  }
  return count
}
