// Tells a hole in a series from a time in which its market was closed.
import type { BarGap, ChartDataItem } from '#market-data/charts/chartEvents.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'

const AUDITED_BARS = 64
const AUDITED_INTRADAY = ['1m', '5m', '15m', '30m', '1h', '2h', '4h']
/** Nights and weekends count too, or a hole just before the close would never be found. */
const MAX_MISSING_BARS = 20_000

type Series = Pick<ChartDataItem, 'symbol' | 'timeframe'>

export interface GapFinding extends BarGap {
  gapBars: number
}

/** Whether the instrument traded at some moment from `fromMs` up to, but not including, `toMs`. */
export function hasTradingTimeBetween(symbol: StockInfo, fromMs: number, toMs: number): boolean {
  if (toMs <= fromMs) return false
  const { reason, nextOpenMs = Infinity } = getMarketSessionStatus(symbol, fromMs + 1)
  return reason === 'open' || nextOpenMs < toMs
}

export function isBarMissingBetween({ symbol, timeframe }: Series, previous: Candle, next: Candle): boolean {
  if (next.time <= previous.time) return false
  const durationMs = getMinutes(timeframe) * MINUTE_MS
  const isLabelledByClose = (next.timeLabel ?? previous.timeLabel) === 'close'
  const previousEnd = isLabelledByClose
    ? previous.time
    : (previous.endTime ?? barCloseTime(symbol, timeframe, previous.time))
  const nextStart = next.startTime ?? (isLabelledByClose ? next.time - durationMs : next.time)
  if (durationMs < DAY_MS) return hasTradingTimeBetween(symbol, previousEnd, nextStart)

  // A day's bar is dated by its trading day, whose first session may begin on the evening before.
  const schedule = tradingScheduleOf(symbol)
  const [firstSession] = schedule.windowsOf(schedule.dayOfDailyBar(next.time))
  return hasTradingTimeBetween(symbol, previousEnd, Math.min(nextStart, firstSession?.startMs ?? Infinity))
}

/** Looks at the newest bars only. */
export function findSeriesGaps(
  symbol: StockInfo,
  timeframe: string,
  candles: readonly Candle[],
  maxFindings: number,
): GapFinding[] {
  if (!isAudited(symbol, timeframe)) return []
  const durationMs = getMinutes(timeframe) * MINUTE_MS
  const bars = candles.slice(-AUDITED_BARS)
  const findings = bars.slice(1).flatMap((next, i) => {
    const previous = bars[i]!
    const missing = Math.round((next.time - previous.time) / durationMs) - 1
    if (next.time - previous.time <= durationMs || missing > MAX_MISSING_BARS) return []
    if (!isBarMissingBetween({ symbol, timeframe }, previous, next)) return []
    return { previousBarTime: previous.time, receivedBarTime: next.time, gapBars: Math.max(1, missing) }
  })
  return findings.slice(0, maxFindings)
}

/** Daily bars are audited in stock markets and for coins. Elsewhere a day's sessions start on the evening before. */
function isAudited({ market, type }: StockInfo, timeframe: string): boolean {
  if (timeframe !== '1d') return AUDITED_INTRADAY.includes(timeframe)
  return type === 'crypto' || (market !== 'FUTURES' && market !== 'FX')
}
