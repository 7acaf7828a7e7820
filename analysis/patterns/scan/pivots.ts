import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import type { BarPoint } from './geometry.ts'
import { SCAN } from './options.ts'
import type { ScanContext } from './ScanContext.ts'

const NEIGHBOUR_BARS = 2

export interface Pivot extends BarPoint {
  isHigh: boolean
  /** The bar at which price had first pulled back far enough to suggest this pivot. */
  provisionalAt: number
  /** The number of confirmed pivots before it. */
  predecessors: number
}

export interface Pivots {
  /** Every extreme that ever looked like a pivot, also those that price passed later. Nothing here knows which did. */
  candidates: Pivot[]
  confirmed: Pivot[]
}

/** A zigzag whose swings are at least `threshold` ATRs tall. */
export function findPivots(context: ScanContext, threshold: number): Pivots {
  const { high, low, atr } = context
  const first = findFirstPivot(context, threshold)
  if (!first) return { candidates: [], confirmed: [] }
  const candidates = [first]
  const confirmed = [first]
  let isHigh = !first.isHigh
  let extreme = first.provisionalAt
  let candidate: Pivot | undefined

  for (let i = extreme + 1; i < context.length; i++) {
    const price = (isHigh ? high : low)[extreme]!
    if (Number.isNaN(price) || (isHigh ? high[i]! >= price : low[i]! <= price)) {
      extreme = i
      candidate = undefined
      continue
    }
    const pullback = isHigh ? price - low[i]! : high[i]! - price
    const swing = threshold * atr[extreme]!
    if (!candidate && pullback >= SCAN.provisionalFraction * swing) {
      candidate = { index: extreme, price, isHigh, provisionalAt: i, predecessors: confirmed.length }
      candidates.push(candidate)
    }
    if (candidate && pullback >= swing) {
      confirmed.push(candidate)
      candidate = undefined
      isHigh = !isHigh
      extreme = i
    }
  }
  return { candidates, confirmed }
}

export function mirrorPivot(pivot: Pivot): Pivot {
  return { ...pivot, price: -pivot.price, isHigh: !pivot.isHigh }
}

/**
 * Tells whether a trader would accept each of the pivots as a turning point, knowing the bars up to `until`: no bar
 * between its neighbours passes it, and it is no stray print.
 */
export function arePivotsSound(context: ScanContext, pivots: readonly Pivot[], height: number, until: number): boolean {
  return pivots.every((pivot, i) => {
    const reach = (first: number, last: number) =>
      pivot.isHigh
        ? highestIn(context.high, first, last) - pivot.price
        : pivot.price - lowestIn(context.low, first, last)
    const { index } = pivot
    const overrun = reach((pivots[i - 1]?.index ?? index - NEIGHBOUR_BARS) + 1, pivots[i + 1]?.index ?? until)
    const isolation = -Math.max(
      reach(index - NEIGHBOUR_BARS, index - 1),
      reach(index + 1, Math.min(index + NEIGHBOUR_BARS, until)),
    )
    return overrun <= SCAN.maxPivotOverrun * height && isolation <= SCAN.maxPivotIsolation * height
  })
}

function findFirstPivot({ high, low, atr, length }: ScanContext, threshold: number): Pivot | undefined {
  let highest = 0
  let lowest = 0
  for (let i = 1; i < length; i++) {
    if (high[i]! > high[highest]! || Number.isNaN(high[highest])) highest = i
    if (low[i]! < low[lowest]! || Number.isNaN(low[lowest])) lowest = i
    if (lowest < i && high[i]! - low[lowest]! >= threshold * atr[lowest]!) {
      return { index: lowest, price: low[lowest]!, isHigh: false, provisionalAt: i, predecessors: 0 }
    }
    if (highest < i && high[highest]! - low[i]! >= threshold * atr[highest]!) {
      return { index: highest, price: high[highest]!, isHigh: true, provisionalAt: i, predecessors: 0 }
    }
  }
  return undefined
}
