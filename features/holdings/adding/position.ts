/*
 * Copies the identifying fields of a stock into the shape of a holding form. Only the symbol is
 * derived, by toQualifiedCode, from the whole stock.
 */
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { FormHolding } from '#features/holdings/trades/tradeFields.ts'

/** What a holding knows of its instrument. */
export function holdingIdentityOf(stock: StockInfo): FormHolding {
  const { name, market, type, instrumentId, displaySymbol, catalogSource } = stock
  return { symbol: toQualifiedCode(stock), name, market, type, instrumentId, displaySymbol, catalogSource }
}
