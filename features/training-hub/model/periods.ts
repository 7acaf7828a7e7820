/*
 * Converts a board's period key into a span of whole day numbers, both ends included, and turns
 * such spans into labels.
 */
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { DAY_MS, dayOfDate, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import type { BoardPeriod } from '#packages/core/wire/drillHub.ts'

/** A board's period: from its first day to its last. */
export interface DrillPeriod {
  period: BoardPeriod
  fromDay: number
  toDay: number
}

/**
 * Months run from 01 to 12, so "2026-13" is refused before any date is computed.
 */
const MONTH_KEY = /^(\d{4})-(0[1-9]|1[0-2])$/
const WEEK_DAYS = 7

/** Reads "2026-06-18", for a week its Monday, and "2026-06" for a month. */
export function parsePeriodKey(period: BoardPeriod, key: string): DrillPeriod | null {
  if (period === 'month') {
    const match = MONTH_KEY.exec(key)
    if (!match) return null
    const [year, month] = [Number(match[1]), Number(match[2])]
    // The last day is the one before the next month's first, which spares a table of month
    // lengths. December asks for month 13, so this relies on dayOfDate carrying over into January.
    return { period, fromDay: dayOfDate(year, month, 1), toDay: dayOfDate(year, month + 1, 1) - 1 }
  }
  const fromDay = dayOfDateKey(key)
  if (Number.isNaN(fromDay)) return null
  // Both ends count, hence the minus one: a week from Monday 2026-06-15 ends on Sunday 2026-06-21.
  return { period, fromDay, toDay: period === 'week' ? fromDay + WEEK_DAYS - 1 : fromDay }
}

export function formatPeriodLabel({ period, fromDay, toDay }: DrillPeriod, t: Translate): string {
  // A day number times DAY_MS is midnight in UTC. Formatted in a zone west of it, the label would
  // name the day before.
  if (period === 'month') return formatDate(fromDay * DAY_MS, 'month', { timeZone: 'UTC' })
  const from = dayText(fromDay)
  return period === 'day' ? from : t('drillUi.board.labelWeek', { from, to: dayText(toDay) })
}

/** "Jun 18" */
export function dayText(day: number): string {
  return formatDate(day * DAY_MS, 'dayOfYear', { timeZone: 'UTC' })
}
