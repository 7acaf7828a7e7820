import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { DAY_MS, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'

export interface BacktestRange {
  candles: BarColumns
  /** "YYYY-MM-DD" in the instrument's zone. Both days are included. */
  startDate?: string
  endDate?: string
  /** When both are given and in order, they count in place of the dates. */
  exactStartMS?: number
  exactEndMS?: number
  symbol?: StockInfo | null
  timeframe?: string
}

interface ClippedCandles {
  btCandles: BarColumns
  /** The index that the first of `btCandles` has among all bars. */
  chartBarOffset: number
  /** The window lay wholly outside the bars, and was moved to their nearer end. */
  clamped: boolean
  effectiveStartDate?: string
  effectiveEndDate?: string
  requestedStartDate?: string
  requestedEndDate?: string
}

/** Cuts bars to a backtest's window. Without a valid window all of them stay. */
export function clipCandlesToBacktestRange(range: BacktestRange): ClippedCandles {
  const { candles, startDate, endDate, exactStartMS = NaN, exactEndMS = NaN, symbol, timeframe } = range
  const requested = { requestedStartDate: startDate, requestedEndDate: endDate }
  const whole = {
    ...requested,
    btCandles: candles,
    chartBarOffset: 0,
    clamped: false,
    effectiveStartDate: startDate,
    effectiveEndDate: endDate,
  }
  if (candles.length === 0 || !startDate || !endDate) return whole

  const isExact = exactStartMS > 0 && exactEndMS >= exactStartMS && Number.isFinite(exactEndMS)
  const isDaily = isDatedTimeframe(timeframe)
  const zone = symbol ? marketTimeZone(symbol) : 'UTC'
  const dateOf = (time: number) =>
    isDaily ? formatDateInMarketZone(time, zone, symbol ?? undefined) : formatDateTimeInZone(time, zone).split(' ')[0]!
  // Markets stamp their daily bars at different hours, so those are compared by their dates.
  const keyOf = (time: number) => (isDaily && !isExact ? dayOfDateKey(dateOf(time)) * DAY_MS : time)
  const startOfDay = (day: number) => (isDaily || Number.isNaN(day) ? day * DAY_MS : instantOnDay(day, 0, zone))

  let start = isExact ? exactStartMS : startOfDay(dayOfDateKey(startDate))
  let end = isExact ? exactEndMS : startOfDay(dayOfDateKey(endDate) + 1) - 1
  if (!(start <= end)) return whole

  const firstKey = keyOf(candles.time[0]!)
  const lastKey = keyOf(candles.time.at(-1)!)
  const clamped = end < firstKey || start > lastKey
  if (end < firstKey) [start, end] = [firstKey, firstKey + end - start]
  if (start > lastKey) [start, end] = [lastKey - (end - start), lastKey]

  const first = candles.time.findIndex((time) => keyOf(time) >= start)
  const last = candles.time.findLastIndex((time) => keyOf(time) <= end)
  if (first > last) return { ...whole, btCandles: sliceBars(candles, 0, 0), clamped }
  return {
    ...requested,
    btCandles: sliceBars(candles, first, last + 1),
    chartBarOffset: first,
    clamped,
    effectiveStartDate: dateOf(candles.time[first]!),
    effectiveEndDate: dateOf(candles.time[last]!),
  }
}
