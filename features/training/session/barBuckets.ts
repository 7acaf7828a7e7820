// Builds the longer bars of a question from its own. While a question runs its dates are moved, so they do not fit the
// exchange's calendar: only the market's clock and its usual hours count here.
import type { Candle } from '#packages/core/bars/Candle.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { instantOnDay, zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import type { TrainingSource } from '#packages/core/training/TrainingRun.ts'

/** Questions are drawn from the edition's own stock market. */
const schedule = tradingScheduleOf(
  byEdition<SessionInstrument>({
    cn: { market: 'SH', code: '600519', type: 'stock' },
    global: { market: 'US', code: 'AAPL', type: 'stock' },
  }),
)

/** The start of the bar of `timeframe` that holds the instant. */
export function bucketStartTime(time: number, timeframe: string): number {
  const { timezone, weeklySchedule } = schedule.profile
  const day = zonedDay(time, timezone)
  const period = calendarPeriodOf(timeframe)
  if (timeframe === '1d' || period) return schedule.dailyBarTime(period ? periodStartDay(day, period) : day)

  const minutes = getMinutes(timeframe)
  if (minutes <= 0) return time
  const starts = weeklySchedule.wed.map(({ startMinute }) => startMinute)
  const minute = Math.max(zonedMinute(time, timezone), starts[0]!)
  const sessionStart = starts.findLast((start) => start <= minute)!
  return instantOnDay(day, sessionStart + Math.floor((minute - sessionStart) / minutes) * minutes, timezone)
}

export function aggregateBarsToTimeframe(bars: readonly Candle[], timeframe: string): Candle[] {
  const merged: Candle[] = []
  for (const bar of bars) {
    const time = bucketStartTime(bar.time, timeframe)
    const last = merged.at(-1)
    if (last?.time === time) merged[merged.length - 1] = joined(last, bar)
    else merged.push({ ...bar, time })
  }
  // A price limit is that of a day.
  return calendarPeriodOf(timeframe) ? merged.map(({ limitFlag: _flag, ...bar }) => bar) : merged
}

/** Whether the longer bar closes at its limit is told by its last part alone. */
function joined(bar: Candle, next: Candle): Candle {
  return {
    ...next,
    time: bar.time,
    open: bar.open,
    high: Math.max(bar.high, next.high),
    low: Math.min(bar.low, next.low),
    volume: bar.volume + next.volume,
    turnover: (bar.turnover ?? 0) + (next.turnover ?? 0),
  }
}

/** How many trading days of the instrument begin after the bar `afterIndex`, up to the bar `untilIndex`. */
export function countTradingDays(
  { symbol, candles }: Pick<TrainingSource, 'symbol' | 'candles'>,
  afterIndex: number,
  untilIndex: number,
): number {
  const bars = candles.slice(Math.max(0, afterIndex + 1), untilIndex + 1)
  const itsSchedule = tradingScheduleOf(symbol)
  return new Set(bars.map(({ time }) => itsSchedule.tradingDayOf(time))).size
}
