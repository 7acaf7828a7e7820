// Markets stamp their daily bars at different hours, so charts of a day or longer find each other's bars by date.
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { baseTimeframeOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'

/** What is read of a chart's context. Workers use this file too, and know no charts. */
interface DatedChart {
  currentMarket: string
  currentSymbolCode: string
  currentTimeframe: string
  viewport: { getAllCandles: () => Pick<BarColumns, 'time' | 'length'> }
}

/**
 * Returns the function that gives matching bars the same key. Markets stamp their daily bars at different hours, so
 * these match by date, and longer bars by the first date of their period.
 */
export function alignmentKeyOf(instrument: SessionInstrument, timeframe: string): (time: number) => number {
  if (baseTimeframeOf(timeframe) !== '1d') return (time) => time
  const schedule = tradingScheduleOf(instrument)
  const period = calendarPeriodOf(timeframe)
  return (time) => (period ? periodStartDay(schedule.dayOfDailyBar(time), period) : schedule.dayOfDailyBar(time))
}

/** The date of the bar that has this time. Undefined on an intraday chart, whose bars go by their time. */
export function barDateAt(chart: DatedChart, barTime: number): Day | undefined {
  return isDated(chart) ? scheduleOf(chart).dayOfDailyBar(barTime) : undefined
}

/** The time of the chart's own bar that holds a date, or else of the bar before it. Undefined on an intraday chart. */
export function barTimeOfDate(chart: DatedChart, date: Day): number | undefined {
  if (!isDated(chart)) return undefined
  const { currentMarket: market, currentSymbolCode: code, currentTimeframe: timeframe } = chart
  const keyOf = alignmentKeyOf({ market, code }, timeframe)
  const dateTime = scheduleOf(chart).dailyBarTime(date)
  const wanted = keyOf(dateTime)
  const { time, length } = chart.viewport.getAllCandles()
  let [first, after] = [0, length]
  while (first < after) {
    const middle = (first + after) >> 1
    if (keyOf(time[middle]!) > wanted) after = middle
    else first = middle + 1
  }
  // Before the first bar and after the last one, the chart places the date by itself.
  const isWithin = first > 0 && (first < length || keyOf(time[first - 1]!) === wanted)
  return isWithin ? time[first - 1] : dateTime
}

function isDated({ currentTimeframe }: DatedChart): boolean {
  return baseTimeframeOf(currentTimeframe) === '1d'
}

function scheduleOf({ currentMarket: market, currentSymbolCode: code }: DatedChart) {
  return tradingScheduleOf({ market, code })
}
