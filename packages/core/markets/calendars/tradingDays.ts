import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dayOfDateKey, isWeekend, type Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isHoliday } from './holidayCalendars.ts'

/** A range of date keys, including both ends. */
interface CoveredRange {
  begin: string
  end: string
}

/** What the exchange's latest calendar lists. From `first` to `last`, a day that is not listed is closed. */
interface OpenDays {
  days: ReadonlySet<Day>
  first: Day
  last: Day
}

const runtimeOpenDays = new Map<SessionProfileId, OpenDays>()
onStartFresh(() => runtimeOpenDays.clear())

export function isCnTradingDay(time: Date | number = Date.now()): boolean {
  return isExchangeOpenOn('cn-stock', zonedDay(Number(time), 'Asia/Shanghai'))
}

export function isHkTradingDay(time: Date | number = Date.now()): boolean {
  return isExchangeOpenOn('hk-stock', zonedDay(Number(time), 'Asia/Hong_Kong'))
}

export function isExchangeOpenOn(id: SessionProfileId, day: Day): boolean {
  const listed = runtimeOpenDays.get(id)
  if (listed?.days.has(day)) return true
  if (listed && day >= listed.first && day <= listed.last) return false
  return !isWeekend(day) && !isHoliday(id, day)
}

/** Dates as YYYYMMDD or YYYY-MM-DD. The list speaks for the days from its earliest date to its latest. */
export function setCnRuntimeTradingDays(openDates: Iterable<string>): void {
  setOpenDays('cn-stock', openDates)
}

export function setHkRuntimeTradingDays(openDates: Iterable<string>, covered?: CoveredRange): void {
  setOpenDays('hk-stock', openDates, covered)
}

function setOpenDays(id: SessionProfileId, openDates: Iterable<string>, covered?: CoveredRange): void {
  const days = Array.from(openDates, (date) => dayOfDateKey(date))
    .filter((day) => !Number.isNaN(day))
    .toSorted((a, b) => a - b)
  // An empty list is treated as no list. Otherwise it would close the market for its whole range.
  if (days.length === 0) {
    runtimeOpenDays.delete(id)
    return
  }
  runtimeOpenDays.set(id, {
    days: new Set(days),
    first: covered ? dayOfDateKey(covered.begin) : days[0]!,
    last: covered ? dayOfDateKey(covered.end) : days.at(-1)!,
  })
}
