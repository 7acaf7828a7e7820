import type { Candle } from './Candle.ts'

/** One value for each bar, oldest first; NaN where the value is empty. JSON borders write null instead. */
export type Column = Float64Array

/**
 * A long series of bars. Every column has exactly `length` values: an owner that keeps room to grow hands out
 * views (`subarray`). Readers never write to them.
 */
export interface BarColumns {
  readonly length: number
  readonly time: Column
  readonly open: Column
  readonly high: Column
  readonly low: Column
  readonly close: Column
  readonly volume: Column
}

export const COLUMN_NAMES = ['time', 'open', 'high', 'low', 'close', 'volume'] as const

export function emptyColumn(length: number): Column {
  return new Float64Array(length).fill(NaN)
}

export function createBarColumns(length: number): BarColumns {
  const column = () => new Float64Array(length)
  return { length, time: column(), open: column(), high: column(), low: column(), close: column(), volume: column() }
}

export function toBarColumns(candles: readonly Candle[]): BarColumns {
  const bars = createBarColumns(candles.length)
  const { time, open, high, low, close, volume } = bars
  for (let i = 0; i < candles.length; i++) {
    const candle = candles[i]!
    time[i] = candle.time
    open[i] = candle.open
    high[i] = candle.high
    low[i] = candle.low
    close[i] = candle.close
    volume[i] = candle.volume
  }
  return bars
}

/** The bars from `start` to before `end`, as views of the same memory. */
export function sliceBars(bars: BarColumns, start: number, end: number): BarColumns {
  const time = bars.time.subarray(start, end)
  const view = (column: Column) => column.subarray(start, end)
  const { open, high, low, close, volume } = bars
  return {
    length: time.length,
    time,
    open: view(open),
    high: view(high),
    low: view(low),
    close: view(close),
    volume: view(volume),
  }
}

/** The same bars in memory of their own. */
export function copyBars(bars: BarColumns): BarColumns {
  const copy = createBarColumns(bars.length)
  writeBars(copy, 0, bars)
  return copy
}

export function writeBars(target: BarColumns, start: number, bars: BarColumns): void {
  for (const name of COLUMN_NAMES) target[name].set(bars[name], start)
}

/** Returns how many bars, from the first on, the two series have in common. Two empty values count as equal. */
export function countSameBars(a: BarColumns, b: BarColumns): number {
  let count = Math.min(a.length, b.length)
  for (const name of COLUMN_NAMES) {
    const left = a[name]
    const right = b[name]
    let i = 0
    while (i < count && (left[i] === right[i] || Object.is(left[i], right[i]))) i++
    count = i
  }
  return count
}
