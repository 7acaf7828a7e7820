import type { BacktestOptions } from '#market-data/facade/fetchBacktestCandles.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { DAY_MS, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { MAX_WARMUP_BARS } from '#pine/backtest/requestedBars.ts'
import { MAX_INPUT_BARS } from '#pine/limits.ts'

const MINUTES_PER_DAY = 1440

/** A count that is too high costs a page at most, and one that is too low shortens the warm-up. */
const MOST_TRADING_MINUTES: Record<string, number> = { SH: 240, SZ: 240, BJ: 240, HK: 340, US: 390, FUTURES: 600 }

/** What to fetch so that the bars from `startDate` on, and their warm-up, are there. No date means all history. */
export function backtestFetchOptionsForRange(symbol: StockInfo, timeframe: string, startDate: string): BacktestOptions {
  const startDay = dayOfDateKey(startDate)
  if (Number.isNaN(startDay)) return { fullHistory: true }
  const targetStartTime = instantOnDay(startDay, 0, marketTimeZone(symbol))
  // The service counts back from its newest bar, wherever the window ends.
  const days = Math.max(1, Math.ceil((Date.now() - targetStartTime) / DAY_MS))
  const countBack = Math.ceil(days * barsPerCalendarDay(symbol, timeframe)) + MAX_WARMUP_BARS
  return countBack > MAX_INPUT_BARS
    ? { countBack: MAX_INPUT_BARS, fullHistory: true, targetStartTime }
    : { countBack, targetStartTime }
}

function barsPerCalendarDay({ market }: StockInfo, timeframe: string): number {
  const minutes = getMinutes(timeframe) || 1
  if (minutes > MINUTES_PER_DAY) return MINUTES_PER_DAY / minutes
  const tradingMinutes = MOST_TRADING_MINUTES[market]
  return tradingMinutes ? (Math.ceil(tradingMinutes / minutes) * 5) / 7 : MINUTES_PER_DAY / minutes
}
