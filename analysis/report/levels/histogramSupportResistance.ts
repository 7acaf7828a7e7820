import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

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
  const prices: number[] = []
  for (let i = Math.max(0, length - HISTOGRAM_BARS); i < length; i++) {
    prices.push(high[i]!, low[i]!, close[i]!, close[i]!)
  }
  const range = Math.max(...prices) - Math.min(...prices)
  if (range === 0) return { support: price, resistance: price }

  const bins = new Map<number, number[]>()
  for (const value of prices) {
    const bin = Math.round(value / (range * BIN_SHARE))
    const members = bins.get(bin)
    if (members) members.push(value)
    else bins.set(bin, [value])
  }
  const frequent = [...bins.values()]
    .toSorted((a, b) => b.length - a.length)
    .map((members) => members.reduce((sum, value) => sum + value, 0) / members.length)
  const pivot = (high[last]! + low[last]! + price) / 3
  return {
    support: frequent.find((level) => level < price * (1 - LEAST_DISTANCE)) ?? 2 * pivot - high[last]!,
    resistance: frequent.find((level) => level > price * (1 + LEAST_DISTANCE)) ?? 2 * pivot - low[last]!,
  }
}
