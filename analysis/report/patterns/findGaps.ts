import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { firstIndexIn } from '#packages/core/indicators/series/spans.ts'

const LOOKBACK = 60
/** As a share of the close before it. A smaller gap is none. */
const LEAST_SIZE = 0.005

export interface Gap {
  /** The bar that begins beyond the one before it. */
  index: number
  isUp: boolean
  size: number
  low: number
  high: number
  filledAt: number | undefined
}

export function findGaps({ length, high, low, close }: BarColumns): Gap[] {
  const gaps: Gap[] = []
  for (let i = Math.max(1, length - LOOKBACK); i < length; i++) {
    const [previousHigh, previousLow] = [high[i - 1]!, low[i - 1]!]
    const isUp = low[i]! > previousHigh
    if (!isUp && !(high[i]! < previousLow)) continue
    const edges = isUp ? { low: previousHigh, high: low[i]! } : { low: high[i]!, high: previousLow }
    const size = (edges.high - edges.low) / close[i - 1]!
    if (size <= LEAST_SIZE) continue
    const isFilledBy = (bar: number) => (isUp ? low[bar]! <= previousHigh : high[bar]! >= previousLow)
    gaps.push({ index: i, isUp, size, ...edges, filledAt: firstIndexIn(i + 1, length - 1, isFilledBy) })
  }
  return gaps
}
