import { endOf, startOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { MACD_HISTOGRAM_SCALE } from '#packages/core/indicators/macdHistogramScale.ts'
import { emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'

const FAST_PERIOD = 12
const SLOW_PERIOD = 26
const SIGNAL_PERIOD = 9

/** The MACD histogram. Unlike the indicator it has no early values, so a value never depends on later bars. */
export function calcChanLunMacd(close: Column): Column {
  const macd = emaSeededWithSmaStrict(close, FAST_PERIOD)
  const slow = emaSeededWithSmaStrict(close, SLOW_PERIOD)
  for (let i = 0; i < macd.length; i++) macd[i]! -= slow[i]!
  const signal = emaSeededWithSmaStrict(macd, SIGNAL_PERIOD)
  for (let i = 0; i < macd.length; i++) macd[i] = (macd[i]! - signal[i]!) * MACD_HISTOGRAM_SCALE
  return macd
}

/** The area of the histogram's bars that point the way of the movement. */
export function calcMacdArea(histogram: Column, movement: Movement): number {
  const sign = movement.direction === 'up' ? 1 : -1
  let area = 0
  for (let i = startOf(movement).index, last = endOf(movement).index; i <= last; i++) {
    const height = sign * histogram[i]!
    if (height > 0) area += height
  }
  return area
}
