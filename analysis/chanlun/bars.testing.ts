import { createBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'

const BARS_PER_LEG = 5

/** A turning price, or one with the number of bars that lead to it. */
export type Turn = number | [price: number, barCount: number]

/** Bars without a body that run straight from turn to turn. Each leg between the first and the last turn is a stroke. */
export function barsThrough(turns: readonly Turn[], barsAfterLast = 2): BarColumns {
  const legs = turns.map((turn) => (typeof turn === 'number' ? ([turn, BARS_PER_LEG] as const) : turn))
  const [first, second] = [legs[0]![0], legs[1]![0]]
  const prices = [first + (second - first) / 100, first]
  for (const [to, barCount] of legs.slice(1)) {
    const from = prices.at(-1)!
    for (let i = 1; i <= barCount; i++) prices.push(i === barCount ? to : from + ((to - from) * i) / barCount)
  }
  const step = (prices.at(-2)! - prices.at(-1)!) / 10
  for (let i = 0; i < barsAfterLast; i++) prices.push(prices.at(-1)! + step)
  return barsOfRanges(prices.map((price) => [price, price]))
}

export function barsOfRanges(ranges: readonly (readonly [low: number, high: number])[]): BarColumns {
  const bars = createBarColumns(ranges.length)
  ranges.forEach(([low, high], i) => {
    bars.time[i] = i * 60_000
    bars.open[i] = bars.low[i] = low
    bars.close[i] = bars.high[i] = high
    bars.volume[i] = 100
  })
  return bars
}

export function withPrices(bars: BarColumns, change: (price: number) => number): BarColumns {
  const { open, high, low, close } = bars
  const [one, other] = [high.map(change), low.map(change)]
  const isMirrored = change(1) < change(0)
  return {
    ...bars,
    open: open.map(change),
    close: close.map(change),
    high: isMirrored ? other : one,
    low: isMirrored ? one : other,
  }
}
