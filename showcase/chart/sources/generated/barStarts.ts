import { barAt, barBefore } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'

/** Steps along the times at which an instrument's bars start. */
export interface BarStarts {
  /** The latest start before any instant. */
  before(time: number): number
  /** The start that follows a start. */
  after(start: number): number
}

export function barStartsOf(instrument: SessionInstrument, timeframe: string): BarStarts {
  const schedule = tradingScheduleOf(instrument)
  if (timeframe === '1d') {
    return {
      before: (time) => schedule.dailyBarTime(schedule.previousTradingDay(schedule.dayOfDailyBar(time - 1) + 1)),
      after: (start) => schedule.dailyBarTime(schedule.nextTradingDay(schedule.dayOfDailyBar(start))),
    }
  }
  const minutes = getMinutes(timeframe)
  return {
    before: (time) => barBefore(schedule, time, minutes).startMs,
    after: (start) => barAt(schedule, barAt(schedule, start, minutes).endMs, minutes).startMs,
  }
}
