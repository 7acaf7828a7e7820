/*
 * Carries each comparison's closes onto the chart's bars, one value per bar. Times on both sides
 * first become keys, each by its own market's schedule. A single forward pass over an input's
 * candles then fills its column, so candles and chart times must both run oldest first.
 */
import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { baseTimeframeOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { ComparisonInput, ComparisonSeries } from './ComparisonSeries.ts'

/** `timeframe` is canonical. */
export function alignComparisons(
  inputs: readonly ComparisonInput[],
  times: Column,
  instrument: SessionInstrument,
  timeframe: string,
): ComparisonSeries[] {
  if (inputs.length === 0 || times.length === 0) return []
  const mainKeys = times.map(alignmentKeyOf(instrument, timeframe))
  return inputs.map((input) => ({
    id: input.id,
    symbol: input.label,
    color: input.color,
    hidden: input.hidden === true,
    aligned: alignComparisonCloses(mainKeys, input, timeframe),
  }))
}

function alignComparisonCloses(
  mainKeys: Column,
  { market, code, candles }: ComparisonInput,
  timeframe: string,
): Column {
  const keyOf = alignmentKeyOf({ market, code }, timeframe)
  const aligned = emptyColumn(mainKeys.length)
  let from = 0
  let latestClose = NaN
  for (const { time, close } of candles) {
    // A skipped candle leaves the close before it in force.
    if (!(Number.isFinite(time) && Number.isFinite(close) && close > 0)) continue
    const key = keyOf(time)
    // Strictly less, so a bar with an equal key waits for this candle's close. With chart keys 10,
    // 11, 12 and candles at 11 and 13, bar 10 gets NaN, then 11 and 12 get the close of 11.
    while (from < mainKeys.length && mainKeys[from]! < key) aligned[from++] = latestClose
    latestClose = close
  }
  // Bars from the last usable key onwards repeat its close, or NaN if no candle was usable.
  return aligned.fill(latestClose, from)
}

/** Markets stamp their daily bars at different hours, so these meet by date; longer ones by the first date of their period. */
function alignmentKeyOf(instrument: SessionInstrument, timeframe: string): (time: number) => number {
  if (baseTimeframeOf(timeframe) !== '1d') return (time) => time
  const schedule = tradingScheduleOf(instrument)
  const period = calendarPeriodOf(timeframe)
  return (time) => (period ? periodStartDay(schedule.dayOfDailyBar(time), period) : schedule.dayOfDailyBar(time))
}
