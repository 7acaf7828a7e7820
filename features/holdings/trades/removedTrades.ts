import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { LedgerTrade } from '#packages/core/review/ledger/Holding.ts'

/** The entries that the user has removed since the page opened, by the holding's id. Each of them can still be taken back. */
const useRemoved = create<Record<string, readonly LedgerTrade[]>>(() => ({}))
storeStartsFresh(useRemoved)

const NONE: readonly LedgerTrade[] = []

export function noteRemovedTrade(holdingId: string, trade: LedgerTrade): void {
  useRemoved.setState(({ [holdingId]: known = NONE }) => ({
    [holdingId]: [...known.filter(({ id }) => id !== trade.id), trade],
  }))
}

/** Those that are missing from the ledger. An undo or an earlier version may have brought the others back. */
export function useRemovedTrades(holdingId: string, trades: readonly LedgerTrade[]): LedgerTrade[] {
  const removed = useRemoved(({ [holdingId]: known = NONE }) => known)
  const kept = new Set(trades.map(({ id }) => id))
  return removed.filter(({ id }) => !kept.has(id))
}
