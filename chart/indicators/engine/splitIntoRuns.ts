import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

export type ValueSeries = ArrayLike<number | null | undefined>

/** Consecutive finite values, as bars of one price and no volume whose times are their indexes in the series. */
export interface Run {
  start: number
  bars: BarColumns
}

export function splitIntoRuns(values: ValueSeries): Run[] {
  const runs: Run[] = []
  let start = 0
  for (let end = 0; end <= values.length; end++) {
    if (Number.isFinite(values[end])) continue
    if (end > start) runs.push({ start, bars: toFlatBars(values, start, end - start) })
    start = end + 1
  }
  return runs
}

function toFlatBars(values: ValueSeries, start: number, length: number): BarColumns {
  const time = new Float64Array(length)
  const price = new Float64Array(length)
  for (let i = 0; i < length; i++) {
    time[i] = start + i
    price[i] = values[start + i]!
  }
  return { length, time, open: price, high: price, low: price, close: price, volume: new Float64Array(length) }
}
