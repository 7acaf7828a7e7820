// The commodity exchanges' bar grid on an ordinary week, by symbol. Holidays are not consulted here; on every day
// that trades, `barGrid` gives the same ends.
import { COMMODITY_DAY_SEGMENTS } from '#packages/core/markets/futures/daySegments.ts'
import {
  getFuturesSessionInfo,
  nightCloseMinute,
} from '#packages/core/markets/sessions/futures/getFuturesSessionInfo.ts'
import { resolveSessionProfile } from '#packages/core/markets/sessions/profiles/resolveSessionProfile.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { windowOfSegment } from '#packages/core/markets/sessions/sessionWindows.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { adjacentWeekday, dateKeyOfDay, dayOfDateKey, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import { COMMODITY_MINUTES_ACROSS_BREAKS } from './barGrid.ts'
import { cutAcrossBreaks, cutWithinWindow } from './cutBar.ts'

/** Minutes after the midnight that begins `baseDateKey`, so above 1440 in the small hours. */
interface BarSegment {
  startMin: number
  endMin: number
}

/** The day or night session that holds an instant. */
export interface BarSegmentContext {
  segs: readonly BarSegment[]
  sessionClose: number
  baseDateKey: string
  segMin: number
}

const DAY_SEGMENTS: readonly BarSegment[] = COMMODITY_DAY_SEGMENTS.map(({ start, end }) => ({
  startMin: start,
  endMin: end,
}))

const GRID_MINUTES = new Map(Object.entries({ '1m': 1, '5m': 5, '15m': 15, '30m': 30, '60m': 60, '1h': 60 }))

/** Null outside the sessions, and for the financial futures and gold exchanges, which have no such grid. */
export function commodityFuturesSegmentContext(timeMs: number, symbol: string): BarSegmentContext | null {
  if (resolveSessionProfile({ market: 'FUTURES', symbol }) !== 'cn-futures-commodity') return null
  const day = zonedDay(timeMs, BEIJING_TIME_ZONE)
  const minute = zonedMinute(timeMs, BEIJING_TIME_ZONE)
  const night = nightSegmentsOf(symbol)
  return (
    contextIn(DAY_SEGMENTS, day, minute) ??
    contextIn(night, day, minute) ??
    contextIn(night, day - 1, minute + MINUTES_PER_DAY)
  )
}

/** 0 outside the sessions and for timeframes other than 1, 5, 15, 30 and 60 minutes. */
export function commodityFuturesBarEnd(timeMs: number, symbol: string, timeframe: string): number {
  const minutes = GRID_MINUTES.get(timeframe)
  const context = commodityFuturesSegmentContext(timeMs, symbol)
  if (!minutes || !context) return 0
  const windows = tradingDayWindows(context, symbol)
  const window = windows.find(({ startMs, endMs }) => startMs <= timeMs && timeMs < endMs)
  if (!window) return 0
  return COMMODITY_MINUTES_ACROSS_BREAKS.has(minutes)
    ? cutAcrossBreaks(windows, timeMs, minutes * MINUTE_MS).endMs
    : cutWithinWindow(window, timeMs, minutes * MINUTE_MS).endMs
}

/** Hour bars are labelled by their end. */
export function commodityFuturesHourBarWindow(timeMs: number, symbol: string): { label: number; end: number } | null {
  const end = commodityFuturesBarEnd(timeMs, symbol, '1h')
  return end ? { label: end, end } : null
}

function nightSegmentsOf(symbol: string): BarSegment[] {
  const night = getFuturesSessionInfo(symbol)?.nightSegment
  return night ? [{ startMin: night.start, endMin: nightCloseMinute(night) }] : []
}

function contextIn(segs: readonly BarSegment[], day: Day, segMin: number): BarSegmentContext | null {
  const sessionClose = segs.at(-1)?.endMin ?? 0
  if (!(segMin < sessionClose && segMin >= segs[0]!.startMin)) return null
  return { segs, sessionClose, baseDateKey: dateKeyOfDay(day), segMin }
}

function tradingDayWindows({ segs, baseDateKey }: BarSegmentContext, symbol: string): SessionWindow[] {
  const base = dayOfDateKey(baseDateKey)
  const [evening, day] = segs === DAY_SEGMENTS ? [adjacentWeekday(base, -1), base] : [base, adjacentWeekday(base, 1)]
  return [...windowsOn(evening, nightSegmentsOf(symbol)), ...windowsOn(day, DAY_SEGMENTS)]
}

function windowsOn(day: Day, segments: readonly BarSegment[]): SessionWindow[] {
  return segments.map(({ startMin, endMin }) =>
    windowOfSegment({ startMinute: startMin, endMinute: endMin }, day, BEIJING_TIME_ZONE),
  )
}
