import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'
import { percentRatio, startColumn, subtract } from './columns.ts'
import { rollingSum } from './rolling.ts'

export type Side = 'high' | 'low'

export interface Channel {
  upper: Column
  lower: Column
}

/** Negating the lows lets one comparison serve both sides. */
export const SIGN_OF_SIDE: Record<Side, number> = { high: 1, low: -1 }

/** The extreme of the present values in each window. Sweeps from pivots, as explained in rolling.ts. */
export function windowExtreme(values: Column, period: number, side: Side): Column {
  const { length } = values
  const sign = SIGN_OF_SIDE[side]
  const extremes = startColumn(length, period - 1)
  for (let pivot = period - 1; pivot < length; pivot += period) {
    const end = Math.min(pivot + period, length)
    let best = -Infinity
    for (let back = 0; back < period; back++) {
      const value = sign * values[pivot - back]!
      if (value > best) best = value
      const i = pivot + period - 1 - back
      if (i < end) extremes[i] = best
    }
    best = -Infinity
    for (let i = pivot; i < end; i++) {
      const value = sign * values[i]!
      if (value > best) best = value
      const extreme = best > extremes[i]! ? best : extremes[i]!
      extremes[i] = extreme === -Infinity ? NaN : sign * extreme
    }
  }
  return extremes
}

/** The bar that holds each window's extreme, the earliest of equal ones. */
export function windowExtremeIndex(values: Column, period: number, side: Side): Column {
  const sign = SIGN_OF_SIDE[side]
  const indexes = emptyColumn(values.length)
  const candidates = new Int32Array(values.length)
  let head = 0
  let tail = 0
  for (let i = 0; i < values.length; i++) {
    const value = sign * values[i]!
    while (tail > head && sign * values[candidates[tail - 1]!]! < value) tail--
    if (!Number.isNaN(value)) candidates[tail++] = i
    if (tail > head && candidates[head]! <= i - period) head++
    if (tail > head && i >= period - 1) indexes[i] = candidates[head]!
  }
  return indexes
}

/** The bar of the extreme from `first` to the end, the earliest of equal ones. */
export function extremeIndexFrom(values: Column, first: number, side: Side): number {
  const sign = SIGN_OF_SIDE[side]
  let best = first
  for (let i = first + 1; i < values.length; i++) if (sign * values[i]! > sign * values[best]!) best = i
  return best
}

/** Highest high and lowest low. */
export function priceChannel({ high, low }: Pick<BarColumns, 'high' | 'low'>, period: number): Channel {
  return { upper: windowExtreme(high, period, 'high'), lower: windowExtreme(low, period, 'low') }
}

export function channelWidth({ upper, lower }: Channel): Column {
  return realSpreads(subtract(upper, lower), upper)
}

/** Where the close stands in the price channel, from 0 to 100. */
export function rawStochastic(bars: BarColumns, period: number, whenFlat = NaN): Column {
  const channel = priceChannel(bars, period)
  return percentRatio(subtract(bars.close, channel.lower), channelWidth(channel), whenFlat)
}

/** Where a series stands in its own range, from 0 to 100, on full windows. Flatness is judged as by `realSpreads`. */
export function seriesStochastic(
  values: Column,
  period: number,
  flat: { value: number; levels?: Column; noiseShare?: number },
): Column {
  const { upper, lower } = priceChannel({ high: values, low: values }, period)
  const width = realSpreads(subtract(upper, lower), flat.levels ?? upper, flat.noiseShare)
  const stochastic = percentRatio(subtract(values, lower), width, flat.value)
  const sums = rollingSum(values, period)
  for (let i = 0; i < sums.length; i++) if (Number.isNaN(sums[i])) stochastic[i] = NaN
  return stochastic
}
