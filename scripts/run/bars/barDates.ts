import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { closeTimeReader } from '#pine/runtime/requests/barTimes.ts'

export interface SeriesOf {
  symbol: StockInfo
  timeframe: string
}

/** The times of the first and the last bar. */
export interface ExactWindow {
  startMs: number
  endMs: number
}

/** "YYYY-MM-DD" in the instrument's zone. */
export function dateOfBar({ symbol, timeframe }: SeriesOf, time: number): string {
  const zone = marketTimeZone(symbol)
  if (isDatedTimeframe(timeframe)) return formatDateInMarketZone(time, zone, symbol)
  return formatDateTimeInZone(time, zone).split(' ')[0]!
}

export function windowOfBars(series: SeriesOf, { startMs, endMs }: ExactWindow): BacktestWindow {
  return { range: 'custom', startDate: dateOfBar(series, startMs), endDate: dateOfBar(series, endMs) }
}

/** Returns a function from a bar's time to its close. It is the engine's own, so that both agree on what had closed. */
export function closeTimesOf({ symbol, timeframe }: SeriesOf): (time: number) => number {
  return closeTimeReader(symbol, parsePineTimeframe(timeframe)?.period ?? timeframe)
}
