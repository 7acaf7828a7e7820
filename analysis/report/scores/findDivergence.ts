import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'

interface Search {
  /** How many bars to look back. */
  bars: number
  /** On each side of a pivot, all within those bars. */
  halfWindow: number
  /** Whether a new extreme of the price lacks support at the second bar, compared with the first. */
  diverges: (from: number, to: number, sign: 1 | -1) => boolean
  /** Bars that don't count as pivots. */
  isKnown?: (index: number) => boolean
}

export interface Divergence {
  type: 'bullish' | 'bearish'
  /** The bars of the two extremes, and their prices. */
  from: number
  to: number
  prices: { from: number; to: number }
}

/** Compares the last two peaks of the bars and, only when these agree, the last two troughs. */
export function findDivergence(bars: BarColumns, search: Search): Divergence | undefined {
  return findOnSide(bars.high, 1, search) ?? findOnSide(bars.low, -1, search)
}

function findOnSide(prices: Column, sign: 1 | -1, { bars, halfWindow, diverges, isKnown }: Search) {
  const pivots: number[] = []
  const first = Math.max(0, prices.length - bars) + halfWindow
  for (let i = prices.length - 1 - halfWindow; i >= first && pivots.length < 2; i--) {
    if (isStrictPivot(prices, i, sign, halfWindow) && isKnown?.(i) !== false) pivots.unshift(i)
  }
  const [from, to] = pivots
  if (from === undefined || to === undefined) return undefined
  if (sign * (prices[to]! - prices[from]!) <= 0 || !diverges(from, to, sign)) return undefined
  const type = sign === 1 ? 'bearish' : 'bullish'
  return { type, from, to, prices: { from: prices[from]!, to: prices[to]! } } satisfies Divergence
}

/** Unlike other pivots, these stand out on both sides: of two equal extremes neither counts. */
function isStrictPivot(prices: Column, index: number, sign: number, halfWindow: number): boolean {
  for (let i = index - halfWindow; i <= index + halfWindow; i++) {
    if (i !== index && !(sign * (prices[index]! - prices[i]!) > 0)) return false
  }
  return true
}
