import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ChartBars } from './ChartBars.ts'

/** A previous close that came with the bar stays: after a dividend it is not the close of the bar before. */
export function fillPrevCloseInBatch({ length, close, prevClose }: ChartBars): void {
  for (let i = 1; i < length; i++) {
    if (Number.isNaN(prevClose[i])) prevClose[i] = close[i - 1]!
  }
}

/** For a live bar that is about to replace or follow the last bar of `series`. */
export function fillPrevCloseFromSeries(bar: Candle, series: ChartBars): void {
  const last = series.length - 1
  const prevClose = series.time[last] === bar.time ? series.prevClose[last] : series.close[last]
  if (Number.isFinite(prevClose)) bar.prevClose ??= prevClose
}
