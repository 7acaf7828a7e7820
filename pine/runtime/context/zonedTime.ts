// Wall-clock time for scripts. Times are epoch milliseconds and offsets are minutes east of UTC. Everything is UTC
// arithmetic on a shifted time, so no result depends on the zone of the machine.
import { DAY_MS, dayOfDate, MINUTE_MS, SECOND_MS, weekdayOfDay } from '#packages/core/markets/zones/days.ts'
import { dailyBarTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import type { PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { firstDayOfPeriod, isIntraday } from '#pine/runtime/requests/barTimes.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'

export interface CalendarFields {
  year: number
  /** The month runs from 1 to 12. */
  month: number
  day: number
  /** Weekday 0 is Sunday. */
  weekday: number
  hour: number
  minute: number
  second: number
  millisecond: number
}

type OffsetAt = (time: number) => number

const FIXED_OFFSET = /^(?:UTC|GMT)? *([+-]) *(\d{1,2}?)(?::?(\d\d))?$/i
const MAX_OFFSET_HOURS = 14
const MAX_CACHED_ZONES = 1000

/** Each text is tested once, because the platform takes long to refuse one. `null` marks a text that is no zone. */
const zonesByText = new BoundedCache<OffsetAt | null>(MAX_CACHED_ZONES)

/** Reads "UTC", "GMT-0330", "+05:30" and the like. */
export function parseFixedUtcOffset(text: string): number | undefined {
  const trimmed = text.trim()
  if (/^(?:UTC|GMT|Z)$/i.test(trimmed)) return 0
  const [, sign, hours, minutes = '0'] = FIXED_OFFSET.exec(trimmed) ?? []
  if (!sign || Number(hours) > MAX_OFFSET_HOURS || Number(minutes) > 59) return undefined
  const offset = Number(hours) * 60 + Number(minutes)
  return sign === '-' ? 0 - offset : offset
}

/** Returns nothing for a text that is neither a fixed offset nor a zone's name, and for a time that is none. */
export function zoneOffsetMinutes(zone: string, time: number): number | undefined {
  const known = zonesByText.get(zone)
  const offsetAt = known === undefined ? zonesByText.set(zone, readZone(zone.trim())) : known
  const offset = offsetAt && Number.isFinite(time) ? offsetAt(time) : NaN
  return Number.isNaN(offset) ? undefined : offset
}

/**
 * The zone of functions that are given none. Day bars and longer are dated in `dailyBarTimeZone`: a US day bar starts
 * at 00:00 UTC, which is the evening before in New York.
 */
export function scriptTimeZone(run: PineRun): string {
  return run.timeframe.isIntraday ? run.symbol.timezone : dailyBarTimeZone(run.symbol.timezone)
}

/**
 * The offset of the zone argument when it names a zone, and otherwise that of the script's zone. For the time of a day
 * bar the exchange's own zone means the same as none, or a US day bar would belong to the day before.
 */
export function resolveScriptUtcOffset(
  run: PineRun,
  time: number,
  zone?: PineArgument,
  isMidnight = time % DAY_MS === 0,
): number {
  const isOwnDay = zone === run.symbol.timezone && !run.timeframe.isIntraday && isMidnight
  const named = typeof zone === 'string' && !isOwnDay ? zoneOffsetMinutes(zone, time) : undefined
  return named ?? zoneOffsetMinutes(scriptTimeZone(run), time) ?? 0
}

export function zonedCalendarFields(time: number, offset: number): CalendarFields {
  const date = new Date(time + offset * MINUTE_MS)
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    weekday: date.getUTCDay(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    second: date.getUTCSeconds(),
    millisecond: date.getUTCMilliseconds(),
  }
}

/** A week belongs to the year of its Thursday. */
export function isoWeekNumber({ year, month, day }: CalendarFields): number {
  const date = dayOfDate(year, month, day)
  const thursday = date + 4 - (weekdayOfDay(date) || 7)
  return Math.floor((dayOfYear(zonedCalendarFields(thursday * DAY_MS, 0)) - 1) / 7) + 1
}

export function dayOfYear({ year, month, day }: CalendarFields): number {
  return dayOfDate(year, month, day) - dayOfDate(year, 1, 1) + 1
}

/** `wallTime` is a wall-clock time written as if it were UTC. */
export function zonedLocalToUtc(wallTime: number, offsetAt: OffsetAt): number {
  const firstGuess = wallTime - offsetAt(wallTime) * MINUTE_MS
  return wallTime - offsetAt(firstGuess) * MINUTE_MS
}

/** When the period that holds the time began, by the clock of a zone. */
export function barPeriodStart(time: number, timeframe: PineTimeframeInfo, offset: number): number {
  const shiftMs = offset * MINUTE_MS
  const lengthMs = timeframe.seconds * SECOND_MS
  if (isIntraday(timeframe)) return Math.floor((time + shiftMs) / lengthMs) * lengthMs - shiftMs
  return firstDayOfPeriod(Math.floor((time + shiftMs) / DAY_MS), timeframe) * DAY_MS - shiftMs
}

function readZone(text: string): OffsetAt | null {
  const fixed = parseFixedUtcOffset(text)
  if (fixed !== undefined) return () => fixed
  // Newer platforms take "+15:00" for a zone and older ones do not; a script must mean the same on both.
  if (!/^[a-z]/i.test(text)) return null
  try {
    zoneOffsetMs(0, text)
  } catch {
    return null
  }
  return (time) => zoneOffsetMs(time, text) / MINUTE_MS
}
