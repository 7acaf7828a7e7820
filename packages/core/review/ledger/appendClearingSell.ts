import { computePositionFromTrades } from './computePositionFromTrades.ts'
import type { Holding, HoldingStatus, LedgerTrade } from './Holding.ts'
import { validateLedger, type LedgerError } from './validateLedger.ts'

interface Clearing {
  /** These four are the sale's own. */
  id: string
  date: string
  price: number
  note?: string
  /** These two are the holding's, as they stand. */
  status: HoldingStatus
  buyDate: string | null
}

type Cleared = Pick<Holding, 'trades' | 'quantity' | 'avgCost' | 'buyDate' | 'status'>

/** Sells all that was held at the end of the date. Returns null when that is nothing, and the fault when the ledger would not allow it. */
export function appendClearingSell(
  trades: readonly LedgerTrade[],
  { id, date, price, note, status, buyDate }: Clearing,
  latestDate?: string,
): Cleared | LedgerError | null {
  const held = computePositionFromTrades(trades, date).quantity
  if (held <= 0) return null
  const sale: LedgerTrade = { id, kind: 'trade', side: 'sell', date, price, quantity: held, fees: 0, note }
  const extended = [...trades, sale]
  const fault = validateLedger(extended, latestDate)
  if (fault) return fault
  const { quantity, avgCost, cycleStart } = computePositionFromTrades(extended)
  return {
    trades: extended,
    quantity,
    avgCost,
    buyDate: cycleStart ?? buyDate,
    status: holdingStatusOf(status, quantity),
  }
}

/** A hidden holding stays hidden, whatever is traded. */
export function holdingStatusOf(status: HoldingStatus | undefined, quantity: number): HoldingStatus {
  if (status === 'hidden') return 'hidden'
  return quantity > 0 ? 'active' : 'closed'
}
