import { toQualifiedCode, type CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { ledgerTradesOf, type Holding } from './Holding.ts'

/** A finished holding keeps its trades: what is bought again later begins a new one. */
export function openHoldingOf(holdings: readonly Holding[], stock: CodeAndMarket): Holding | null {
  return openHoldingsOf(holdings, stock)[0] ?? null
}

/** One for each broker account that holds the instrument. */
export function openHoldingsOf(holdings: readonly Holding[], stock: CodeAndMarket): Holding[] {
  const code = toQualifiedCode(stock)
  return holdings.filter(
    ({ deletedAt, quantity, symbol, market }) =>
      !deletedAt && quantity > 0 && toQualifiedCode({ code: symbol, market }) === code,
  )
}

/** The trades that somebody has recorded and that the position takes the place of. */
export function countReplacedTrades(existing: Holding | null, { trades }: Pick<Holding, 'trades'>): number {
  const kept = new Set(trades.map(({ id }) => id))
  return existing ? ledgerTradesOf(existing).filter(({ id, kind }) => kind !== 'opening' && !kept.has(id)).length : 0
}
