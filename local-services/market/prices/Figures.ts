/** A bar in whole numbers, so that sums are exact: prices in ticks, volume in lots, turnover in the currency. */
export interface Figures {
  open: number
  high: number
  low: number
  close: number
  lots: number
  turnover: number
}

/** Adds a later bar to `sum`, changing it in place. Without a sum it returns a copy of the bar. */
export function extend(sum: Figures | undefined, { open, high, low, close, lots, turnover }: Figures): Figures {
  if (!sum) return { open, high, low, close, lots, turnover }
  if (high > sum.high) sum.high = high
  if (low < sum.low) sum.low = low
  sum.close = close
  sum.lots += lots
  sum.turnover += turnover
  return sum
}
