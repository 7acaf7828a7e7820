import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'

/** From one point to the other. Closer ones belong to one swing, and say nothing of a trend. */
const SHORTEST = 10
/** The second point is a turn only once this many bars have followed it. */
const BARS_AFTER = 2

interface LinePoint {
  index: number
  price: number
}

export interface TrendLine {
  /** A rising line runs below the lows, a falling one above the highs. */
  direction: 'rising' | 'falling'
  from: LinePoint
  to: LinePoint
  /** Where the line stands at the last bar. */
  now: number
}

/**
 * Finds the newest trend line that holds: one that rests on two lows or two highs, and that no bar from `first` on has
 * crossed. Of a rising and a falling one it returns the one that price is closer to.
 */
export function findTrendLine(bars: BarColumns, first = 0): TrendLine | undefined {
  const close = bars.close[bars.length - 1]!
  return [lineAlong(bars.low, 1, first), lineAlong(bars.high, -1, first)]
    .filter((line) => line !== undefined)
    .toSorted((a, b) => Math.abs(a.now - close) - Math.abs(b.now - close))[0]
}

/**
 * A line that no price crosses is an edge of the prices' convex hull. With `sign` 1 this walks along the lower hull and
 * looks for rising edges, with -1 along the upper one for falling edges.
 */
function lineAlong(prices: Column, sign: number, first: number): TrendLine | undefined {
  const slope = (from: number, to: number) => (prices[to]! - prices[from]!) / (to - from)
  const hull: number[] = []
  for (let i = first; i < prices.length; i++) {
    while (hull.length > 1 && sign * (slope(hull.at(-2)!, i) - slope(hull.at(-2)!, hull.at(-1)!)) <= 0) hull.pop()
    hull.push(i)
  }
  // The first bar stands on the hull without being a turn.
  for (let i = hull.length - 1; i > 1; i--) {
    const [from, to] = [hull[i - 1]!, hull[i]!]
    const rise = slope(from, to)
    if (sign * rise <= 0) return undefined
    if (to - from < SHORTEST || to + BARS_AFTER >= prices.length) continue
    return {
      direction: sign === 1 ? 'rising' : 'falling',
      from: { index: from, price: prices[from]! },
      to: { index: to, price: prices[to]! },
      now: prices[to]! + rise * (prices.length - 1 - to),
    }
  }
  return undefined
}
