// A bar tells only four prices. The broker assumes that the price went from the open to the nearer extreme, then to
// the other, then to the close, and that it passed every price in between.
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'

const POINTS_PER_BAR = 4

/** The part of a path that is still to be walked up to its next point. */
export interface Leg {
  from: number
  to: number
  /** The price arrived by a jump, as at an open: `from` equals `to`, and nothing traded on the way there. */
  isGap: boolean
}

interface PriceRange {
  high: number
  low: number
}

/** Where in its bar a fill happened. Both ranges include the fill's own price. */
export interface FillTiming {
  barTiming: 'open' | 'intrabar' | 'close'
  rangeBeforeFill: PriceRange
  rangeAfterFill: PriceRange
  /** The fill lies on the leg that ends at the point `index` of `path`. */
  path: readonly number[]
  index: number
}

export function barPricePath({ open, high, low, close }: Omit<BarPrices, 'time' | 'volume'>): number[] {
  return high - open < open - low ? [open, high, low, close] : [open, low, high, close]
}

/** The paths of a bar's sub-bars, one after the other. */
export function subBarsPricePath(subBars: BarColumns): number[] {
  return Array.from({ length: subBars.length }, (_, index) => barPricePath(pricesAt(subBars, index))).flat()
}

export function legTo(path: readonly number[], index: number): Leg {
  const to = path[index]!
  const isGap = index % POINTS_PER_BAR === 0 || !Number.isFinite(path[index - 1])
  return { from: isGap ? to : path[index - 1]!, to, isGap }
}

/** The first price of the leg that is at or beyond a level: above it for `sign` 1, below it for -1. */
export function firstPriceBeyond({ from, to }: Leg, level: number, sign: number): number | undefined {
  if (sign * from >= sign * level) return from
  return sign * to >= sign * level ? level : undefined
}

/** Returns the timing of a fill on the leg that ends at the path's point `index`. */
export function intrabarFillTiming(path: readonly number[], index: number, price: number): FillTiming {
  const timing: FillTiming = {
    barTiming: index === 0 ? 'open' : 'intrabar',
    rangeBeforeFill: { high: price, low: price },
    rangeAfterFill: { high: price, low: price },
    path,
    index,
  }
  for (const [pointIndex, point] of path.entries()) {
    const range = pointIndex < index ? timing.rangeBeforeFill : timing.rangeAfterFill
    if (point > range.high) range.high = point
    if (point < range.low) range.low = point
  }
  return timing
}

export function closeFillTiming({ high, low }: BarPrices, price: number): FillTiming {
  return { ...intrabarFillTiming([high, low], 2, price), barTiming: 'close' }
}

/** Returns the points passed from one fill to a later one, or nothing unless both lie on one walk of a path. */
export function pointsBetween(first: FillTiming, second: FillTiming): number[] | undefined {
  return first.path === second.path ? first.path.slice(first.index, second.index).filter(Number.isFinite) : undefined
}

export function pricesAt({ time, open, high, low, close, volume }: BarColumns, index: number): BarPrices {
  return {
    time: time[index]!,
    open: open[index]!,
    high: high[index]!,
    low: low[index]!,
    close: close[index]!,
    volume: volume[index]!,
  }
}

export function flatCandleAt(candle: BarPrices, price: number): BarPrices {
  return { ...candle, open: price, high: price, low: price, close: price }
}
