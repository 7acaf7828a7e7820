import { ledgerTradesOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { bookSnapshotsOf } from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { tradesForDisplay } from '#packages/core/review/ledger/ledgerOrder.ts'

/** A holding as it stood at the end of a past day. */
export interface PastHolding {
  holding: Holding
  /** The entries up to that day, in the order of a trade history. */
  trades: readonly LedgerTrade[]
  quantity: number
  avgCost: number
  realizedPnl: number
  dividends: number
  /** The ledger began later, with an opening entry, so nothing is known of the time before. */
  isBeforeLedger: boolean
  hasConflict: boolean
}

/** The holdings that the ledger knows of on that day. What a broker's book said then wins over the entries. */
export function pastHoldingsOf(holdings: readonly Holding[], date: string): PastHolding[] {
  return holdings.flatMap((holding): PastHolding[] => {
    if (holding.deletedAt) return []
    const all = ledgerTradesOf(holding)
    const trades = all.filter((trade) => trade.date <= date)
    const isBeforeLedger = all.some((trade) => trade.kind === 'opening' && trade.date > date)
    const book = bookSnapshotsOf(holding)
      .filter((snapshot) => snapshot.date <= date)
      .toSorted((a, b) => (a.date === b.date ? a.recordedAt - b.recordedAt : a.date < b.date ? -1 : 1))
      .at(-1)
    // Entries after the book's own day have changed what it said.
    const isInForce = book !== undefined && !trades.some((trade) => trade.date > book.date)
    if (trades.length === 0 && !isBeforeLedger && !isInForce) return []
    const position = computePositionFromTrades(all, date)
    return [
      {
        holding,
        trades: tradesForDisplay(trades),
        quantity: isInForce ? book.quantity : position.quantity,
        avgCost: isInForce ? book.avgCost : position.avgCost,
        realizedPnl: position.realizedPnl,
        dividends: position.dividends,
        isBeforeLedger: isBeforeLedger && !isInForce,
        hasConflict: position.invalidTrade !== null,
      },
    ]
  })
}
