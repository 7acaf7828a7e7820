import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { joinHolding } from '#packages/core/review/ledger/joinHolding.ts'
import type { ReviewOutboxEntry } from './ReviewOutboxEntry.ts'

/** Lays what is still to be sent over a holding that the service has answered, and that can't know of it. */
export function withOwedChanges(stored: Holding, local: Holding, outbox: readonly ReviewOutboxEntry[]): Holding {
  const owed = outbox.flatMap((entry) =>
    entry.kind === 'holding' && entry.holding.id === local.id ? entry.changed : [],
  )
  return owed.length > 0 ? joinHolding(stored, local, [...new Set(owed)]) : stored
}
