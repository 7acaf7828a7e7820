/** Prices in ticks and a volume in lots, before any money is counted. */
export interface PricesAndLots {
  open: number
  high: number
  low: number
  close: number
  lots: number
}

/** A bar in whole numbers, so that sums are exact: prices in ticks, volume in lots, turnover in the currency. */
export interface Figures extends PricesAndLots {
  turnover: number
  /** The part of the volume and of the turnover in which the buyer took the price that was offered. */
  boughtLots: number
  boughtTurnover: number
}

/** Adds a later bar to `sum`, changing it in place. Without a sum it returns a copy of the bar. */
export function extend(sum: Figures | undefined, bar: Figures): Figures {
  const { open, high, low, close, lots, turnover, boughtLots, boughtTurnover } = bar
  if (!sum) return { open, high, low, close, lots, turnover, boughtLots, boughtTurnover }
  if (high > sum.high) sum.high = high
  if (low < sum.low) sum.low = low
  sum.close = close
  sum.lots += lots
  sum.turnover += turnover
  sum.boughtLots += boughtLots
  sum.boughtTurnover += boughtTurnover
  return sum
}
