import { holdingStatusOf } from '#packages/core/review/ledger/appendClearingSell.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, marketDateOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { faultOfChange, type LedgerError } from '#packages/core/review/ledger/validateLedger.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/** A list of entries, and what follows from it. */
export function ledgerPatchOf(
  { status, buyDate }: Partial<Pick<Holding, 'status' | 'buyDate'>>,
  trades: readonly LedgerTrade[],
): Pick<Holding, 'trades' | 'quantity' | 'avgCost' | 'buyDate' | 'status'> {
  const { quantity, avgCost, cycleStart } = computePositionFromTrades(trades)
  return {
    trades,
    quantity,
    avgCost,
    buyDate: cycleStart ?? buyDate ?? null,
    status: holdingStatusOf(status, quantity),
  }
}

/** Gives a holding another list of entries. A list that breaks the ledger's rules is not saved, and its fault returned. */
export function saveTrades(holding: Holding, trades: readonly LedgerTrade[]): LedgerError | null {
  const fault = faultOfChange(ledgerTradesOf(holding), trades, marketDateOf(Date.now(), holding.market))
  if (!fault) useReviewWorkspaceStore.getState().updateHolding(holding.id, ledgerPatchOf(holding, trades))
  return fault
}
