import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { lastBegunDay } from './MarketBar.ts'

export interface ExDate {
  /** The time of its daily bar. */
  startMs: number
  openingMs: number
  /** What prices from this day on are multiplied by to continue those of the first day. */
  factor: number
}

export function readExDates(history: PriceHistory, nowMs: number): ExDate[] {
  const { schedule, dividends } = history.instrument
  if (!dividends) return []
  const last = lastBegunDay(history, nowMs)
  return history.exDays
    .filter(({ index }) => index <= last)
    .map(({ index, factor }) => {
      const day = history.days.dayAt(index)
      return { startMs: schedule.dailyBarTime(day), openingMs: schedule.windowsOf(day)[0]!.startMs, factor }
    })
}
