/*
 * Converts bars between separate columns and one flat array in which the six numbers of a bar
 * stand together. Both loops must visit the columns in the same order, since nothing in the array
 * names them.
 */
import { createBarColumns, type BarColumns } from './BarColumns.ts'

/** Time, open, high, low, close, volume. */
export const NUMBERS_PER_BAR = 6

export function packBars({ length, time, open, high, low, close, volume }: BarColumns): Float64Array {
  const packed = new Float64Array(length * NUMBERS_PER_BAR)
  for (let i = 0, at = 0; i < length; i++) {
    packed[at++] = time[i]!
    packed[at++] = open[i]!
    packed[at++] = high[i]!
    packed[at++] = low[i]!
    packed[at++] = close[i]!
    packed[at++] = volume[i]!
  }
  return packed
}

export function unpackBars(packed: Float64Array, count: number): BarColumns {
  const bars = createBarColumns(count)
  const { time, open, high, low, close, volume } = bars
  // The close of bar 2 is at index 2 * 6 + 4 = 16.
  for (let i = 0, at = 0; i < count; i++) {
    time[i] = packed[at++]!
    open[i] = packed[at++]!
    high[i] = packed[at++]!
    low[i] = packed[at++]!
    close[i] = packed[at++]!
    volume[i] = packed[at++]!
  }
  return bars
}
