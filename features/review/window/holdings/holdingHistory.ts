import { ledgerTradesOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { entriesOn, positionOnDay } from '#packages/core/review/ledger/holdingOnDay.ts'
import { shareInAccount } from '#packages/core/review/ledger/openHoldingOf.ts'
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

/** The holdings that the ledger knows of on that day. Those that were sold out by then come last. */
export function pastHoldingsOf(holdings: readonly Holding[], date: string): PastHolding[] {
  const past = holdings.flatMap((holding): PastHolding[] => {
    if (holding.deletedAt) return []
    const entries = entriesOn(holding, date)
    const trades = ledgerTradesOf(holding).filter((trade) => trade.date <= date)
    const isBeforeLedger = entries.some((trade) => trade.kind === 'opening' && trade.date > date)
    if (trades.length === 0 && !isBeforeLedger) return []
    const { quantity, avgCost, realizedPnl, dividends, invalidTrade } = positionOnDay(holding, date)
    return [
      {
        holding,
        trades: tradesForDisplay(trades),
        quantity,
        avgCost,
        realizedPnl,
        dividends,
        isBeforeLedger,
        hasConflict: invalidTrade !== null,
      },
    ]
  })
  const known = new Set(past.flatMap(({ holding, isBeforeLedger }) => (isBeforeLedger ? [] : shareInAccount(holding))))
  const isSoldOut = ({ quantity, isBeforeLedger }: PastHolding) => quantity === 0 && !isBeforeLedger
  return (
    past
      // A share that was sold and bought again is told once.
      .filter(({ holding, isBeforeLedger }) => !isBeforeLedger || !known.has(shareInAccount(holding)))
      .toSorted((a, b) => Number(isSoldOut(a)) - Number(isSoldOut(b)))
  )
}
