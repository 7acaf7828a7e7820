import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { shiftDateText } from '#packages/core/markets/zones/tradeDates.ts'
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import {
  holdingCurrency,
  ledgerTradesOf,
  marketDateOf,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'

/** Reaches over the longest holiday, since Friday's quote is still the latest on Sunday. */
export const LOOK_BACK_DAYS = 12

/** A holding with the instrument that prices it. */
export interface HeldInstrument {
  holding: Holding
  trades: readonly LedgerTrade[]
  stock: StockInfo
  currency: string
  /** What the last screenshot showed. It holds where no quote does. */
  shotPrice: number | undefined
}

/** The open holdings unless told otherwise, the largest by cost first, so that no tick moves a row. */
export function heldInstrumentsOf(
  holdings: readonly Holding[],
  isListed = isOpenHolding,
  shotPrices?: ReadonlyMap<string, number>,
): HeldInstrument[] {
  const costOf = ({ quantity, avgCost }: Holding) => decimalProduct(quantity, avgCost)
  return holdings
    .filter(isListed)
    .toSorted((a, b) => costOf(b) - costOf(a))
    .map((holding) => ({
      holding,
      trades: ledgerTradesOf(holding),
      stock: holdingInstrument(holding),
      currency: holdingCurrency(holding),
      shotPrice: shotPrices?.get(holding.symbol),
    }))
}

export function isOpenHolding({ deletedAt, quantity, status }: Holding): boolean {
  return !deletedAt && quantity > 0 && status !== 'hidden'
}

/** A holding that lost its only purchase has nothing left to show or to put right. */
export function isFinished(holding: Holding): boolean {
  return !holding.deletedAt && holding.status === 'closed' && ledgerTradesOf(holding).length > 0
}

/** Whether a holding adds to the totals: all that is held, hidden or not, and what was sold on the day of its price. */
export function countsInTotals(holding: Holding): boolean {
  const { deletedAt, quantity, market } = holding
  if (deletedAt) return false
  const start = shiftDateText(marketDateOf(Date.now(), market), -LOOK_BACK_DAYS)
  return quantity > 0 || ledgerTradesOf(holding).some(({ date }) => date > start)
}
