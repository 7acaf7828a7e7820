import { toQualifiedCode, type CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { holdingCurrency, ledgerTradesOf, type Holding } from './Holding.ts'

type Position = Pick<Holding, 'deletedAt' | 'quantity' | 'symbol' | 'market'>

/** A finished holding keeps its trades: what is bought again later begins a new one. */
export function openHoldingOf<Held extends Position>(holdings: readonly Held[], stock: CodeAndMarket): Held | null {
  return openHoldingsOf(holdings, stock)[0] ?? null
}

/** One for each broker account that holds the instrument. */
export function openHoldingsOf<Held extends Position>(holdings: readonly Held[], stock: CodeAndMarket): Held[] {
  const code = toQualifiedCode(stock)
  return holdings.filter(
    ({ deletedAt, quantity, symbol, market }) =>
      !deletedAt && quantity > 0 && toQualifiedCode({ code: symbol, market }) === code,
  )
}

/** The same for all holdings of one instrument in one account and currency. */
export function shareInAccount(holding: Holding): string {
  const { symbol: code, market, accountName = '' } = holding
  return [toQualifiedCode({ code, market }), holdingCurrency(holding), accountName].join('|')
}

/** The trades that somebody has recorded and that the position takes the place of. */
export function countReplacedTrades(existing: Holding | null, { trades }: Pick<Holding, 'trades'>): number {
  const kept = new Set(trades.map(({ id }) => id))
  return existing ? ledgerTradesOf(existing).filter(({ id, kind }) => kind !== 'opening' && !kept.has(id)).length : 0
}
