import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import {
  holdingCurrency,
  ledgerTradesOf,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'

/** An open holding with the instrument that prices it. */
export interface HeldInstrument {
  holding: Holding
  trades: readonly LedgerTrade[]
  stock: StockInfo
  currency: string
  /** What the last screenshot showed. It holds where no quote does, as for a suspended share. */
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

function isOpenHolding({ deletedAt, quantity, status }: Holding): boolean {
  return !deletedAt && quantity > 0 && status !== 'hidden'
}
