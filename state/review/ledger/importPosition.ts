import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isSameQuantity } from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, tradeKindOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { validateLedger } from '#packages/core/review/ledger/validateLedger.ts'
import { applyBookSnapshot, noteBookSnapshot, type Identity } from './applyBookSnapshot.ts'

/** One position as a broker's list showed it at the end of a day. */
export interface ListedPosition {
  identity: Identity
  quantity: number
  avgCost: number
  date: string
  /** In milliseconds. */
  recordedAt: number
}

export type PositionImport =
  | { action: 'created' | 'updated'; holding: Holding }
  | { action: 'unchanged' }
  /** "differs": the ledger says something else, and its trades would be lost. "sequence": its rules don't allow it. */
  | { action: 'refused'; reason: 'differs' | 'sequence' }

/**
 * Brings a listed position into the ledger, but never at the price of trades that somebody has recorded. Where the two
 * disagree, the user has to add what is missing.
 */
export function importPosition(holdings: readonly Holding[], position: ListedPosition): PositionImport {
  const { identity, date } = position
  const own = holdingsOf(holdings, identity)
  const held = own.filter((holding) => !holding.deletedAt && quantityOn(holding, date) > 0)
  if (held.length > 1) return { action: 'refused', reason: 'differs' }
  const existing = held[0] ?? own.find((holding) => holding.deletedAt && quantityOn(holding, date) > 0)
  const result = existing ? follow(existing, position) : begin(own, position)
  return 'holding' in result && validateLedger(result.holding.trades)
    ? { action: 'refused', reason: 'sequence' }
    : result
}

export function holdingsOf(holdings: readonly Holding[], { symbol, market }: Pick<Holding, 'symbol' | 'market'>) {
  const code = toQualifiedCode({ code: symbol, market })
  return holdings.filter((holding) => toQualifiedCode({ code: holding.symbol, market: holding.market }) === code)
}

export function quantityOn(holding: Holding, date: string): number {
  return computePositionFromTrades(ledgerTradesOf(holding), date).quantity
}

/** The ledger held nothing that day. A finished holding keeps its trades, and what is held again is a new one. */
function begin(own: readonly Holding[], position: ListedPosition): PositionImport {
  const { avgCost, date, recordedAt: now } = position
  const made = applyBookSnapshot({ ...position, existing: null, source: 'screenshot', avgCost, now }).holding
  const later = own.find((holding) => {
    const trades = ledgerTradesOf(holding)
    return !holding.deletedAt && trades.length > 0 && trades.every((trade) => trade.date > date)
  })
  if (!later) return { action: 'created', holding: made }
  const trades = ledgerTradesOf(later)
  // An opening entry of a later day counts what was held before it.
  if (trades.some(({ kind }) => kind === 'opening')) return { action: 'unchanged' }
  const { bookSnapshots } = made
  return {
    action: 'updated',
    holding: { ...later, trades: [...made.trades, ...trades], bookSnapshots, updatedAt: now },
  }
}

function follow(existing: Holding, position: ListedPosition): PositionImport {
  const { quantity, avgCost, date, recordedAt } = position
  const trades = ledgerTradesOf(existing)
  const { quantity: previousQuantity, avgCost: previousAvgCost } = computePositionFromTrades(trades, date)
  const isSame = isSameQuantity(previousQuantity, quantity)
  const isOpeningOnly = trades.every((trade) => ['opening', 'dividend'].includes(tradeKindOf(trade)))
  if (!isSame && !(isOpeningOnly && trades.every((trade) => trade.date <= date))) {
    return { action: 'refused', reason: 'differs' }
  }
  const source = 'screenshot' as const
  const change = { date, source, quantity, avgCost, previousQuantity, previousAvgCost, recordedAt }
  // Brokers take the profit of partial sales off the cost, so theirs holds only where nothing was sold.
  const { action, holding } = isOpeningOnly
    ? applyBookSnapshot({ ...position, existing, source, now: recordedAt })
    : noteBookSnapshot(existing, change)
  if (existing.deletedAt) return { action: 'updated', holding: { ...holding, deletedAt: null } }
  return action === 'unchanged' ? { action } : { action, holding }
}
