import {
  dateKeyOfDay,
  dateOfDay,
  dayOfDate,
  dayOfDateKey,
  weekdayOfDay,
  type Day,
} from '#packages/core/markets/zones/days.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { BoardPeriod, LeaguePage } from '#packages/core/wire/drillHub.ts'

const MONDAY = 1

/** A period of the boards, by its first day. */
export interface Period {
  kind: BoardPeriod
  firstDay: Day
}

export function periodOf(kind: BoardPeriod, day: Day): Period {
  if (kind === 'day') return { kind, firstDay: day }
  return { kind, firstDay: periodStartDay(day, kind === 'week' ? '1w' : '1mo') }
}

export function lastDayOf({ kind, firstDay }: Period): Day {
  if (kind === 'day') return firstDay
  if (kind === 'week') return firstDay + 6
  const { year, month } = dateOfDay(firstDay)
  return dayOfDate(year, month + 1, 1) - 1
}

export function periodBefore({ kind, firstDay }: Period): Period {
  return periodOf(kind, firstDay - 1)
}

/** A day as "YYYY-MM-DD", a week as its Monday, a month as "YYYY-MM". */
export function periodKeyOf({ kind, firstDay }: Period): string {
  const key = dateKeyOfDay(firstDay)
  return kind === 'month' ? key.slice(0, -'-01'.length) : key
}

/** Takes any day of a week. Returns undefined for a text that names no period. */
export function parsePeriodKey(kind: BoardPeriod, key: string): Period | undefined {
  const day = dayOfDateKey(kind === 'month' ? `${key}-01` : key)
  return Number.isNaN(day) ? undefined : periodOf(kind, day)
}

/** Seasons are calendar quarters. A week belongs to the quarter of its Monday, and so do all of its days. */
export function seasonOf(day: Day): NonNullable<LeaguePage['season']> {
  const monday = periodStartDay(day, '1w')
  const quarter = periodStartDay(monday, '1q')
  const { year, month } = dateOfDay(quarter)
  const [first, next] = [firstMondayFrom(quarter), firstMondayFrom(dayOfDate(year, month + 3, 1))]
  return { key: `${year}-Q${(month + 2) / 3}`, weekNo: (monday - first) / 7 + 1, weeks: (next - first) / 7 }
}

function firstMondayFrom(day: Day): Day {
  return day + ((MONDAY - weekdayOfDay(day) + 7) % 7)
}
