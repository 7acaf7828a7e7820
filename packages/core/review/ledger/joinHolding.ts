import { changeOfNames, withChange, type ChangePlan } from '#packages/core/records/partialChange.ts'
import { holdingStatusOf } from './appendClearingSell.ts'
import type { Holding, LedgerTrade } from './Holding.ts'
import { normalizeHolding } from './normalizeHolding.ts'

/** A holding is changed by its fields, and its ledger by single entries. */
export const HOLDING_PLAN = {
  each: 'whole',
  except: { trades: { items: 'whole', newest: 'last' } },
} as const satisfies ChangePlan

/**
 * Takes over what another device has changed, as `namesOfChange` lists it, and leaves the rest as it is. A joined ledger
 * may sell more than was held, which the screens ask the user to settle.
 */
export function joinHolding(stored: Holding, sent: Holding, changed: readonly string[]): Holding {
  return withDerivedFields(joinEntries(stored, sent, changed))
}

/** The same before quantity, cost and status are worked out, which takes long for a long ledger. */
export function joinEntries(stored: Holding, sent: Holding, changed: readonly string[]): Holding {
  const joined = withChange(stored, changeOfNames(changed, sent), HOLDING_PLAN) as Holding
  const openings = sent.trades.filter(({ id, kind }) => kind === 'opening' && changed.includes(`trades/${id}`))
  return { ...joined, trades: withOneOpening(joined.trades, openings.at(-1)?.id) }
}

/** Quantity, cost and status follow from the trades. */
export function withDerivedFields(holding: Holding): Holding {
  const normalized = normalizeHolding(holding)
  return { ...normalized, status: holdingStatusOf(holding.status, normalized.quantity) }
}

/** Two devices may each have stated what was held at the beginning. Both together would double the position. */
function withOneOpening(trades: readonly LedgerTrade[], latestId?: string): readonly LedgerTrade[] {
  const openings = trades.filter(({ kind }) => kind === 'opening')
  if (openings.length < 2) return trades
  const keptId = latestId ?? openings.at(-1)!.id
  return trades.filter(({ id, kind }) => kind !== 'opening' || id === keptId)
}
