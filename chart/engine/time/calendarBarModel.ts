import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import {
  dateOfDay,
  DAY_MS,
  dayOfDate,
  isWeekend,
  MINUTE_MS,
  weekdayOfDay,
  type Day,
} from '#packages/core/markets/zones/days.ts'
import {
  CALENDAR_PERIODS,
  PERIOD_MONTHS,
  periodStartDay,
  type CalendarPeriod,
} from '#packages/core/markets/zones/periodStartDate.ts'
import { slotToTime, timeToSlot, type SlotGrid } from './slotMapping.ts'

/** This many daily bars show every weekday that trades, whatever the holidays. */
const WEEKDAY_SAMPLE_BARS = 30

const PERIOD_OF_MINUTES = new Map(CALENDAR_PERIODS.map((period) => [getMinutes(period), period]))

/**
 * Describes how slots continue beyond the data when trading sessions do not apply. It holds plain values, so that it
 * can be posted to a render worker.
 */
export interface CalendarBarModel {
  /** The length of a slot, used unless `weekdayMask` or `period` applies. */
  readonly stepMs: number
  /** For daily bars, the mask of the UTC weekdays on which they occur. It is 0 for other timeframes. */
  readonly weekdayMask: number
  /**
   * The calendar period of bars that have no fixed length: months differ, and a week's bar may start after a holiday.
   */
  readonly period: CalendarPeriod | null
}

/** A weekday mask has bit d set when weekday d trades; 0 is Sunday. */
const EVERY_WEEKDAY = 0b111_1111

export function buildCalendarBarModel(
  timeframeMinutes: number,
  bars: BarColumns,
  typicalInterval: number,
  { tradesAllWeek }: { tradesAllWeek: boolean },
): CalendarBarModel | null {
  if (bars.length === 0) return null
  const period = PERIOD_OF_MINUTES.get(timeframeMinutes) ?? null
  if (timeframeMinutes === MINUTES_PER_DAY)
    return { stepMs: DAY_MS, weekdayMask: weekdayMaskOf(bars, tradesAllWeek), period }
  // Bars of several trading days are longer than their name says, by the weekends that they span.
  const isIntraday = timeframeMinutes > 0 && timeframeMinutes < MINUTES_PER_DAY
  return { stepMs: isIntraday ? timeframeMinutes * MINUTE_MS : typicalInterval, weekdayMask: 0, period }
}

export function calendarIndexToTime(index: number, bars: BarColumns, model: CalendarBarModel): number {
  return bars.length === 0 ? Date.now() : slotToTime(index, bars.time, gridOf(model))
}

export function calendarTimeToIndex(time: number, bars: BarColumns, model: CalendarBarModel): number {
  return bars.length === 0 ? 0 : timeToSlot(time, bars.time, gridOf(model))
}

function weekdayMaskOf({ time, length }: BarColumns, tradesAllWeek: boolean): number {
  if (tradesAllWeek) return EVERY_WEEKDAY
  let mask = 0
  for (const barTime of time.subarray(-WEEKDAY_SAMPLE_BARS)) mask |= 1 << utcWeekday(barTime)
  if (length >= WEEKDAY_SAMPLE_BARS) return mask
  for (let offset = 0; offset < 7; offset++) {
    const barTime = time[0]! + offset * DAY_MS
    if (!isWeekend(dateOfBar(barTime))) mask |= 1 << utcWeekday(barTime)
  }
  return mask
}

function gridOf({ stepMs, weekdayMask, period }: CalendarBarModel): SlotGrid {
  if (period) return periodGrid(period)
  if (weekdayMask !== 0) return weekdayGrid(weekdayMask)
  return {
    timeAt: (barTime, slots) => barTime + slots * stepMs,
    slotsTo: (barTime, time) => Math.floor((time - barTime) / stepMs),
  }
}

function weekdayGrid(mask: number): SlotGrid {
  return {
    timeAt(barTime, slots) {
      const direction = slots > 0 ? 1 : -1
      return (
        barTime + direction * tradingDaysToCalendarDays(mask, utcWeekday(barTime), Math.abs(slots), direction) * DAY_MS
      )
    },
    slotsTo(barTime, time) {
      const weekday = utcWeekday(barTime)
      const days = Math.floor((time - barTime) / DAY_MS)
      if (days < 0) return -countTradingWeekdays(mask, weekday, days, -1) + 0
      const isClosed = days > 0 && !isTradingWeekday(mask, weekday + days)
      return countTradingWeekdays(mask, weekday, 1, days) + (isClosed ? 1 : 0)
    },
  }
}

function periodGrid(period: CalendarPeriod): SlotGrid {
  return {
    timeAt(barTime, slots) {
      const date = dateOfBar(barTime)
      return barTime + (addPeriods(periodStartDay(date, period), slots, period) - date) * DAY_MS
    },
    slotsTo(barTime, time) {
      const date = dateOfBar(barTime)
      const days = periodStartDay(date + Math.floor((time - barTime) / DAY_MS), period) - periodStartDay(date, period)
      return Math.round(days / (period === '1w' ? 7 : (PERIOD_MONTHS[period] * 365.2425) / 12))
    },
  }
}

function addPeriods(start: Day, count: number, period: CalendarPeriod): Day {
  if (period === '1w') return start + count * 7
  const { year, month } = dateOfDay(start)
  return dayOfDate(year, month + count * PERIOD_MONTHS[period], 1)
}

/** Daily and longer bars start at a midnight of their market, which lies within half a day of UTC's. */
function dateOfBar(barTime: number): Day {
  return Math.round(barTime / DAY_MS)
}

function utcWeekday(time: number): number {
  return weekdayOfDay(Math.floor(time / DAY_MS))
}

function isTradingWeekday(mask: number, weekday: number): boolean {
  return (mask & (1 << (((weekday % 7) + 7) % 7))) !== 0
}

/** Returns the trading days among those `from` to `to` days after the weekday, both included. */
function countTradingWeekdays(mask: number, weekday: number, from: number, to: number): number {
  if (to < from) return 0
  const weeks = Math.floor((to - from + 1) / 7)
  let count = weeks * daysPerWeek(mask)
  for (let offset = from + weeks * 7; offset <= to; offset++) if (isTradingWeekday(mask, weekday + offset)) count++
  return count
}

/** Returns how many calendar days from the weekday the `count`-th trading day lies. The mask must not be empty. */
function tradingDaysToCalendarDays(mask: number, weekday: number, count: number, direction: 1 | -1): number {
  const weeks = Math.floor((count - 1) / daysPerWeek(mask))
  let days = weeks * 7
  let left = count - weeks * daysPerWeek(mask)
  while (left > 0) if (isTradingWeekday(mask, weekday + ++days * direction)) left--
  return days
}

function daysPerWeek(mask: number): number {
  let count = 0
  for (let weekday = 0; weekday < 7; weekday++) if (isTradingWeekday(mask, weekday)) count++
  return count
}
