import { tradeKindOf, type LedgerTrade } from './Holding.ts'

/**
 * The order in which entries take effect: by date, and within one day first what had to come first. Nobody has to give
 * times, so purchases without one count as made in the morning and sales without one as made in the evening. What still
 * ties goes by creation. The place in a list never counts, or removing an entry and undoing it would change profits.
 */
export function compareLedgerTrades(a: LedgerTrade, b: LedgerTrade): number {
  return (
    compareTexts(a.date, b.date) ||
    placeInDay(a) - placeInDay(b) ||
    compareTexts(a.time ?? '', b.time ?? '') ||
    createdAtOf(a) - createdAtOf(b) ||
    compareTexts(a.id, b.id)
  )
}

/** When the entry was written down, in milliseconds. 0 when its id doesn't tell. */
export function createdAtOf({ id }: LedgerTrade): number {
  return Number(/^t-(\d+)/.exec(id)?.[1] ?? 0)
}

/** The newest first, as the trade history shows them. */
export function tradesForDisplay(trades: readonly LedgerTrade[]): LedgerTrade[] {
  return trades.toSorted((a, b) => compareLedgerTrades(b, a))
}

/** "corporate" are splits, and dividends without a time. */
const PLACES = { opening: 0, purchase: 1, corporate: 2, timed: 3, sale: 4 }

function placeInDay(trade: LedgerTrade): number {
  const kind = tradeKindOf(trade)
  if (kind === 'opening') return PLACES.opening
  if (trade.time) return PLACES.timed
  if (kind !== 'trade') return PLACES.corporate
  return trade.side === 'buy' ? PLACES.purchase : PLACES.sale
}

function compareTexts(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
