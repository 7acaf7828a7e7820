/*
 * Finds the daily turnover figures that belong to a bar of any timeframe. Rows are first indexed
 * by trading day; a lookup then maps the bar to its day, or to a span of days whose turnover rates
 * are summed. In replay, a bar whose last day is not before the day of the last revealed bar gets
 * nothing.
 */
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'

interface DailyBasic {
  /** The turnover rate in percent. */
  turnoverRate?: number | null
  /**
   * Null in a sum over several days, because ratios do not add up.
   */
  volumeRatio?: number | null
}

export interface DailyBasicRow extends DailyBasic {
  /** The date, written as "2026-06-12" or "20260612". */
  tradeDate: string
}

export type DailyBasicIndex = ReadonlyMap<Day, DailyBasic>

interface DailyBasicQuery {
  instrument: SessionInstrument
  timeframe: string
  barTime: number
  /**
   * In replay, the time of the last revealed bar. Its day is not over, so that day's figures would reveal the future.
   */
  knowledgeTime?: number
}

/**
 * Both spellings of a date lead to the same key, and of two rows for one day the later wins. Null
 * rows stay null, which the lookup accepts.
 */
export function indexDailyBasics(rows: readonly DailyBasicRow[] | null): DailyBasicIndex | null {
  return rows && new Map(rows.map(({ tradeDate, ...values }) => [dayOfDateKey(tradeDate), values]))
}

/** Returns the figures of the bar's day; for a longer bar, the sum of its days' turnover rates. */
export function lookupDailyBasicForBar(index: DailyBasicIndex | null, query: DailyBasicQuery): DailyBasic | undefined {
  const { instrument, barTime, knowledgeTime } = query
  if (!index?.size || !Number.isFinite(barTime)) return undefined
  const timeframe = normalizeTimeframe(query.timeframe)
  const schedule = tradingScheduleOf(instrument)
  const isIntraday = intradayTimeframeMinutes(timeframe) !== null
  const dayOfBar = (time: number) => (isIntraday ? schedule.tradingDayOf(time) : schedule.dayOfDailyBar(time))
  // Outside replay no day is unknown, and `Infinity` lets every comparison below pass.
  const firstUnknownDay = knowledgeTime === undefined ? Infinity : dayOfBar(knowledgeTime)
  const day = dayOfBar(barTime)
  if (isIntraday || getMinutes(timeframe) <= MINUTES_PER_DAY) return day < firstUnknownDay ? index.get(day) : undefined

  const period = calendarPeriodOf(timeframe)
  // The millisecond before the close still belongs to the bar, so it yields the last day that the
  // bar covers.
  const lastDay = schedule.tradingDayOf(barCloseTime(instrument, timeframe, barTime) - 1)
  // A month's bar may be stamped 2 March, so the sum starts at the calendar period's first day.
  // Timeframes without such a period start at the bar's own day. A running week is withheld whole,
  // not summed up to the known day.
  return lastDay < firstUnknownDay ? sumDays(index, period ? periodStartDay(day, period) : day, lastDay) : undefined
}

function sumDays(index: DailyBasicIndex, firstDay: Day, lastDay: Day): DailyBasic | undefined {
  let sum: DailyBasic | undefined
  // Days are consecutive numbers, and those without an entry, such as weekends, are skipped.
  for (let day = firstDay; day <= lastDay; day++) {
    const entry = index.get(day)
    if (!entry) continue
    // Created at the first entry, so undefined means that no day had one, while a null rate means
    // that none of the entries had a rate.
    sum ??= { turnoverRate: null, volumeRatio: null }
    if (Number.isFinite(entry.turnoverRate)) sum.turnoverRate = (sum.turnoverRate ?? 0) + entry.turnoverRate!
  }
  return sum
}
