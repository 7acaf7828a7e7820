// The bar grid of commodity futures, for callers that hold only a symbol. The rule itself is that of `barGrid`.
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { barAt } from './barGrid.ts'

/** The day or night session that holds an instant. Minutes count from the start of `baseDateKey`, so they may pass 1440. */
interface BarSegmentContext {
  segs: readonly { startMin: number; endMin: number }[]
  sessionClose: number
  baseDateKey: string
  segMin: number
}

const GRID_MINUTES = new Map(Object.entries({ '1m': 1, '5m': 5, '15m': 15, '30m': 30, '60m': 60, '1h': 60 }))

/** Returns null outside the sessions. Their breaks count as inside. */
export function commodityFuturesSegmentContext(timeMs: number, symbol: string): BarSegmentContext | null {
  const schedule = commodityScheduleOf(symbol)
  const windows = schedule && sessionAt(schedule, timeMs)
  if (!windows) return null
  const { timezone } = schedule.profile
  const baseDay = zonedDay(windows[0]!.startMs, timezone)
  const minuteOf = (ms: number) => Math.floor((ms - instantOnDay(baseDay, 0, timezone)) / MINUTE_MS)
  return {
    segs: windows.map(({ startMs, endMs }) => ({ startMin: minuteOf(startMs), endMin: minuteOf(endMs) })),
    sessionClose: minuteOf(windows.at(-1)!.endMs),
    baseDateKey: dateKeyOfDay(baseDay),
    segMin: minuteOf(timeMs),
  }
}

/** 0 while the product is not trading, and for timeframes other than 1, 5, 15, 30 and 60 minutes. */
export function commodityFuturesBarEnd(timeMs: number, symbol: string, timeframe: string): number {
  const minutes = GRID_MINUTES.get(timeframe)
  const schedule = commodityScheduleOf(symbol)
  if (!minutes || !schedule) return 0
  const isTrading = schedule.windowsOf(schedule.tradingDayOf(timeMs)).some((window) => spans([window], timeMs))
  return isTrading ? barAt(schedule, timeMs, minutes).endMs : 0
}

/** Hour bars are labelled by their end. */
export function commodityFuturesHourBarWindow(timeMs: number, symbol: string): { label: number; end: number } | null {
  const end = commodityFuturesBarEnd(timeMs, symbol, '1h')
  return end ? { label: end, end } : null
}

/** The financial futures and gold exchanges have no such grid. */
function commodityScheduleOf(symbol: string): TradingSchedule | undefined {
  const schedule = tradingScheduleOf({ market: 'FUTURES', symbol })
  return schedule.profile.label === 'cn-futures-commodity' ? schedule : undefined
}

function sessionAt(schedule: TradingSchedule, timeMs: number): SessionWindow[] | undefined {
  const day = schedule.tradingDayOf(timeMs)
  const windows = schedule.windowsOf(day)
  const night = windows.filter(({ startMs }) => startMs < schedule.dailyBarTime(day))
  return [night, windows.slice(night.length)].find((session) => spans(session, timeMs))
}

function spans(windows: readonly SessionWindow[], timeMs: number): boolean {
  return windows.length > 0 && windows[0]!.startMs <= timeMs && timeMs < windows.at(-1)!.endMs
}
