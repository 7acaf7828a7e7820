import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'

const FEWEST_BARS = 20
const HISTOGRAM_BARS = 60
/** A bin's height, as a share of the range. */
const BIN_SHARE = 0.01
/** A level is at least so far away, as a share of the price. */
const LEAST_DISTANCE = 0.002

/** The nearest guess where no real level is found: the most frequent prices, or else the pivot of the last bar. */
export function histogramSupportResistance({ length, high, low, close }: BarColumns): {
  support?: number
  resistance?: number
} {
  if (length < FEWEST_BARS) return {}
  const last = length - 1
  const price = close[last]!
  const first = Math.max(0, length - HISTOGRAM_BARS)
  const range = highestIn(high, first, last) - lowestIn(low, first, last)
  if (range === 0) return { support: price, resistance: price }

  const bins = new Map<number, { count: number; sum: number }>()
  const add = (value: number, count: number) => {
    const key = Math.round(value / (range * BIN_SHARE))
    const bin = bins.get(key)
    if (bin) {
      bin.count += count
      bin.sum += count * value
    } else bins.set(key, { count, sum: count * value })
  }
  for (let i = first; i < length; i++) {
    add(high[i]!, 1)
    add(low[i]!, 1)
    add(close[i]!, 2)
  }
  const frequent = [...bins.values()].toSorted((a, b) => b.count - a.count).map(({ sum, count }) => sum / count)
  const pivot = (high[last]! + low[last]! + price) / 3
  return {
    support: frequent.find((level) => level < price * (1 - LEAST_DISTANCE)) ?? 2 * pivot - high[last]!,
    resistance: frequent.find((level) => level > price * (1 + LEAST_DISTANCE)) ?? 2 * pivot - low[last]!,
  }
}
