/*
 * Gives scripts the parts of a date, the times of bars, changes of period and timestamps. Reading
 * a part or testing a session shifts an instant by the offset from `resolveScriptUtcOffset` and
 * then reads its calendar fields. `timestamp` goes the other way, from wall-clock fields to an
 * instant through `zonedLocalToUtc`. The functions about bars look up a period by its timeframe
 * and ask it for its start or close. They read the current bar from `run` at each call.
 */
import { parseSessionString } from '#packages/core/markets/sessions/sessionString.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, constant, pure, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { chartPeriods, ownPeriod, type Period } from './chartPeriods.ts'
import {
  isoWeekNumber,
  parseFixedUtcOffset,
  resolveScriptUtcOffset,
  zonedCalendarFields,
  zonedLocalToUtc,
  zoneOffsetMinutes,
  type CalendarFields,
} from './zonedTime.ts'

/**
 * The order follows the weekday numbers of `CalendarFields`, where Sunday is 0; scripts see each
 * number plus 1.
 */
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
/**
 * The index is the month as `Date.UTC` counts it, from 0.
 */
const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/**
 * Each key is also the name of the script's function.
 */
const TIME_PARTS: Record<string, (fields: CalendarFields) => number> = {
  year: ({ year }) => year,
  month: ({ month }) => month,
  dayofmonth: ({ day }) => day,
  dayofweek: ({ weekday }) => weekday + 1,
  weekofyear: isoWeekNumber,
  hour: ({ hour }) => hour,
  minute: ({ minute }) => minute,
  second: ({ second }) => second,
}

/**
 * The order of the keys matters: `timestamp` matches these values by index with both the
 * positional and the named arguments.
 */
const TIMESTAMP_DEFAULTS = { year: 2024, month: 1, day: 1, hour: 0, minute: 0, second: 0 }
/** A zone in front moves the other positions, so positions and names arrive apart. */
const TIMESTAMP_POSITIONS = 7
/**
 * `timestamp` expects seven positions, then the zone, then the named fields, so the `*` takes no
 * place among the arguments.
 */
const TIMESTAMP_PARAMS = [
  ...Array<string>(TIMESTAMP_POSITIONS).fill(''),
  '*',
  'timezone|dateString',
  ...Object.keys(TIMESTAMP_DEFAULTS),
]

/** "2020-05-01" or "01 May 2020", then perhaps a time, then perhaps an offset. */
const DATE_TEXT =
  /^(?:(\d{4})-(\d\d?)-(\d\d?)|(\d\d?) +([a-z]{3,9}) +(\d{4}))(?:[T ] *(\d\d?):(\d\d)(?::(\d\d(?:\.\d+)?))?)? *(\S.*)?$/i

export function registerTimeFunctions(): PineBuiltinTable {
  return {
    ...Object.fromEntries(Object.entries(TIME_PARTS).map(([name, read]) => [name, timePart(read)])),
    ...Object.fromEntries(WEEKDAYS.map((name, index) => [`dayofweek.${name}`, constant(index + 1)])),
    timenow: pure([], () => Date.now()),
    timestamp: builtin(
      TIMESTAMP_PARAMS,
      ({ run }) =>
        (...args) =>
          timestamp(run, args),
    ),
    time: barTime((period, time) => period.startOf(time)),
    time_close: barTime((period, time) => period.closeOf(time)),
    'timeframe.change': builtin(['timeframe'], (context) => {
      const { run } = context
      const periodOf = chartPeriods(context)
      return (timeframe) => {
        const period = periodOf(timeframe)
        // The first bar has no predecessor to compare with and counts as a change, even when the
        // timeframe can't be read.
        if (run.barIndex === 0) return true
        const previousTime = run.candles.time[run.barIndex - 1]!
        // Two bars lie in the same period when its start is the same for both. On hourly bars with
        // a timeframe of one day, this is true at the first bar of each day.
        return period !== undefined && period.startOf(run.bar.time) !== period.startOf(previousTime)
      }
    }),
  }
}

/** Without a timeframe, or with one that can't be read, the bar is the chart's own. */
function barTime(read: (period: Period, time: number) => number): PineBuiltin {
  return builtin(['timeframe', 'session', 'timezone'], (context) => {
    const { run } = context
    const own = ownPeriod(run)
    const periodOf = chartPeriods(context)
    return (timeframe, session, zone) => {
      const { time } = run.bar
      // On day bars and longer the session is ignored.
      const isLeftOut =
        typeof session === 'string' &&
        run.timeframe.isIntraday &&
        !isInSession(zonedCalendarFields(time, resolveScriptUtcOffset(run, time, zone)), session)
      if (isLeftOut) return null
      return read((timeframe === undefined || timeframe === null ? own : periodOf(timeframe)) ?? own, time)
    }
  })
}

function timePart(read: (fields: CalendarFields) => number): PineBuiltin {
  return builtin(['time', 'timezone'], ({ run }) => (given, zone) => {
    // Only an argument left out means the current bar. A null time stays null and gives null.
    const time = given === undefined ? run.bar.time : given
    return isFiniteNumber(time) ? read(zonedCalendarFields(time, resolveScriptUtcOffset(run, time, zone))) : null
  })
}

/** "0930-1130,1300-1500:23456", where 1 is Sunday. A text without readable hours leaves out no time of day. */
function isInSession({ hour, minute, weekday }: CalendarFields, session: string): boolean {
  const [hours = '', weekdays] = session.split(':')
  // Without digits after the colon every weekday counts.
  if (weekdays && !weekdays.includes(String(weekday + 1))) return false
  const now = hour * 60 + minute
  const segments = parseSessionString(hours)
  // The start is inside and the end is not: 0930-1130 covers the minutes 570 to 689. When the end
  // isn't after the start, the segment runs past midnight: 2200-0200 holds 23:30 and 01:30.
  return (
    segments.length === 0 ||
    segments.some(({ startMinute: start, endMinute: end }) =>
      end > start ? now >= start && now < end : now >= start || now < end,
    )
  )
}

/** A field beyond its range carries over: month 13 is the next year's January. */
function timestamp(run: PineRun, args: PineArgument[]): number {
  const [namedZone, ...named] = args.slice(TIMESTAMP_POSITIONS)
  const positional = args.slice(0, TIMESTAMP_POSITIONS)
  // Taking the zone off the front moves the year to index 0, where the defaults expect it.
  const leadingText = typeof positional[0] === 'string' ? positional.shift() : undefined
  const zone = namedZone ?? leadingText
  const standsAlone = [...positional, ...named].every((value) => value === undefined)
  // A lone text is a date unless it names a zone. The time 0 serves only to ask whether the zone
  // can be read.
  if (standsAlone && typeof zone === 'string' && zoneOffsetMinutes(zone, 0) === undefined) {
    return parseDateText(run, zone)
  }

  // A named field wins over a positional one, and that over the default. A null was given, so it
  // makes the result NaN and doesn't take the default.
  const [year, month, day, hour, minute, second] = Object.values(TIMESTAMP_DEFAULTS).map((fallback, index) => {
    const value = [named[index], positional[index], fallback].find((given) => given !== undefined)
    return isFiniteNumber(value) ? value : NaN
  })
  const wallTime = Date.UTC(year!, month! - 1, day, hour, minute, second)
  // The hour as written counts: 20:00 in New York is midnight UTC in summer, and no day bar's time.
  const isMidnight = wallTime % DAY_MS === 0
  // `isMidnight` is passed along because the second lookup uses a shifted time, which would fail
  // the midnight test on its own.
  return zonedLocalToUtc(wallTime, (time) => resolveScriptUtcOffset(run, time, zone, isMidnight))
}

/**
 * Without an offset the text is in UTC, never in the machine's zone. On a chart of days, a date alone is the bar of that
 * date. Returns NaN for any other text.
 */
function parseDateText(run: PineRun, text: string): number {
  const [match, isoYear, isoMonth, isoDay, dayFirst, monthName = '', yearLast, hour, minute = 0, second = 0, zone] =
    DATE_TEXT.exec(text.trim()) ?? []
  // Three letters decide, so "Sept" and "September" both give 8. An unknown name gives -1, which
  // the check below refuses.
  const month = isoMonth ? Number(isoMonth) - 1 : MONTHS.indexOf(monthName.slice(0, 3).toLowerCase())
  const day = Number(isoDay ?? dayFirst)
  const date = new Date(Date.UTC(Number(isoYear ?? yearLast), month, day))
  // `Date.UTC` carries extra days over: 30 February 2021 becomes 2 March, and the changed month
  // exposes it.
  if (!match || date.getUTCMonth() !== month || date.getUTCDate() !== day) return NaN
  if (!run.timeframe.isIntraday && hour === undefined && zone === undefined) {
    return zonedLocalToUtc(date.getTime(), (time) => resolveScriptUtcOffset(run, time))
  }
  // "2020-05-01 09:30 +08:00" gives 570 - 480 = 90 minutes, or 01:30 UTC. Only fixed offsets are
  // read here; other trailing text makes the result NaN.
  const minutes = Number(hour ?? 0) * 60 + Number(minute) - (parseFixedUtcOffset(zone ?? 'UTC') ?? NaN)
  // Seconds may have a fraction, so the sum is rounded to whole milliseconds.
  return date.getTime() + Math.round((minutes * 60 + Number(second)) * 1000)
}
