/*
 * Builds the table of standard trading hours, one profile for each session id, once while the
 * module loads. Session strings and day segments are parsed into minutes of the local day, spread
 * over the week by small builders, and finally stamped with their id as label. Windows never run
 * past midnight here: an overnight session is written as one part up to 2400 and another from 0000
 * on the next day. For mainland futures these are base hours, which getSessionProfile replaces for
 * products it knows.
 */
import { cutWithinWindow } from '#packages/core/markets/bar-grid/cutBar.ts'
import {
  CFFEX_INDEX_DAY_SEGMENTS,
  SGE_DAY_SEGMENTS,
  type DaySegment,
} from '#packages/core/markets/futures/daySegments.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import type {
  SessionProfile,
  SessionProfileId,
  SessionSegment,
  WeeklySchedule,
} from '#packages/core/markets/sessions/SessionProfile.ts'
import { MARKET_SESSION_STRINGS, parseSessionString } from '#packages/core/markets/sessions/sessionString.ts'
import { MINUTES_PER_HOUR } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import {
  BEIJING_TIME_ZONE,
  MARKET_TIME_ZONES,
  NEW_YORK_TIME_ZONE,
} from '#packages/core/markets/zones/marketTimeZone.ts'

type Hours = Omit<SessionProfile, 'label'>

const WHOLE_DAY = parseSessionString('0000-2400')

/**
 * Leaves a daily break from 17:00 to 18:00 New York time, and closes from Friday 17:00 to Sunday
 * 18:00. Sunday's evening runs straight on into Monday's 0000 part.
 */
const INTERNATIONAL_FUTURES_HOURS = newYorkWeek({
  sunday: '1800-2400',
  mondayToThursday: '0000-1700,1800-2400',
  friday: '0000-1700',
})

/**
 * The Record type forces an entry for each profile id, so a new id does not compile until its
 * hours are given here.
 */
const HOURS: Record<SessionProfileId, Hours> = {
  'cn-stock': withHourEndpoints(regularHours('SH')),
  'cn-futures-commodity': regularHours('FUTURES'),
  'cn-futures-cffex': onWeekdays(BEIJING_TIME_ZONE, toSessionSegments(CFFEX_INDEX_DAY_SEGMENTS)),
  'cn-futures-sge': onWeekdays(BEIJING_TIME_ZONE, toSessionSegments(SGE_DAY_SEGMENTS)),
  // The closing auction fixes the last price as late as 16:10.
  'hk-stock': { ...regularHours('HK'), postCloseBufferMinutes: 10 },
  'us-stock-rth': regularHours('US'),
  'us-stock-extended': onWeekdays(NEW_YORK_TIME_ZONE, parseSessionString('0400-2000')),
  'jp-stock-rth': regularHours('JP'),
  'kr-stock-rth': regularHours('KR'),
  'in-stock-rth': regularHours('IN'),
  'tw-stock-rth': regularHours('TW'),
  'forex-spot': newYorkWeek({ sunday: '1700-2400', mondayToThursday: '0000-2400', friday: '0000-1700' }),
  'crypto-24x7': {
    timezone: 'UTC',
    weeklySchedule: { ...weekOf(WHOLE_DAY), sat: WHOLE_DAY, sun: WHOLE_DAY },
    is247: true,
  },
  'intl-metals-spot': INTERNATIONAL_FUTURES_HOURS,
  'intl-energy-spot': INTERNATIONAL_FUTURES_HOURS,
  'cme-metals': INTERNATIONAL_FUTURES_HOURS,
  'cme-energy': INTERNATIONAL_FUTURES_HOURS,
  'cme-index': INTERNATIONAL_FUTURES_HOURS,
  'cme-grains': newYorkWeek({
    sunday: '2000-2400',
    mondayToThursday: '0000-0845,0930-1420,2000-2400',
    friday: '0000-0845,0930-1420',
  }),
}

/**
 * Each entry is spread into a fresh object, so profiles that share one Hours value still differ by
 * identity, which matters because windows are cached by profile object. The cast restores the key
 * type that Object.fromEntries loses.
 */
export const SESSION_PROFILE_TABLE = Object.fromEntries(
  Object.entries(HOURS).map(([label, hours]) => [label, { label, ...hours }]),
) as Readonly<Record<SessionProfileId, SessionProfile>>

export function toSessionSegments(segments: readonly DaySegment[]): SessionSegment[] {
  return segments.map(({ start, end }) => ({ startMinute: start, endMinute: end }))
}

function regularHours(market: MarketCode): Hours {
  return onWeekdays(MARKET_TIME_ZONES[market], parseSessionString(MARKET_SESSION_STRINGS[market]))
}

/**
 * Derives the hour bars' end points from the bar grid, so that the two cannot disagree. Every window must be at least
 * an hour long.
 */
function withHourEndpoints(hours: Hours): Hours {
  const customHourEndpoints: number[] = []
  // Monday can stand for the whole week because regularHours gives all five weekdays the same
  // segments.
  for (const { startMinute, endMinute } of hours.weeklySchedule.mon) {
    // Minutes of the day are scaled to milliseconds counted from zero, with no real date involved,
    // and the division below turns them back into minutes.
    const window = { startMs: startMinute * MINUTE_MS, endMs: endMinute * MINUTE_MS }
    // Each bar's end is the start of the next cut. The loop finishes only because a cut ends later
    // than it starts, and the last one pushes the window's close as an end point.
    for (let timeMs = window.startMs; timeMs < window.endMs;) {
      timeMs = cutWithinWindow(window, timeMs, MINUTES_PER_HOUR * MINUTE_MS).endMs
      customHourEndpoints.push(timeMs / MINUTE_MS)
    }
  }
  return { ...hours, customHourEndpoints }
}

function onWeekdays(timezone: string, segments: readonly SessionSegment[]): Hours {
  return { timezone, weeklySchedule: weekOf(segments) }
}

function newYorkWeek(texts: { sunday: string; mondayToThursday: string; friday: string }): Hours {
  // The two overrides must follow the spread, or weekOf's empty Sunday and ordinary Friday would
  // win. Saturday stays empty.
  const weeklySchedule = {
    ...weekOf(parseSessionString(texts.mondayToThursday)),
    sun: parseSessionString(texts.sunday),
    fri: parseSessionString(texts.friday),
  }
  return { timezone: NEW_YORK_TIME_ZONE, weeklySchedule }
}

/**
 * All five weekdays hold the same array, so a change to one in place would show on the others.
 */
function weekOf(segments: readonly SessionSegment[]): WeeklySchedule {
  return { sun: [], mon: segments, tue: segments, wed: segments, thu: segments, fri: segments, sat: [] }
}
