// The record that the picker's lists hand around, and how all of them write it.
import type { PickerCatalogItem } from '#market-data/instruments/categories/pickerCategories.ts'
import { resolveMarketDataSource } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { SHOW_CRYPTO_VENUE_TAG } from '#packages/core/markets/edition.ts'

const VENUE_NAMES = new Map([
  ['binance', 'Binance'],
  ['okx', 'OKX'],
  ['hyperliquid', 'Hyperliquid'],
])

export interface PickerInstrument extends StockInfo, Partial<Omit<PickerCatalogItem, keyof StockInfo>> {
  /** The key of the search scope that found it. */
  unifiedScopeKey?: string
}

export function displayCodeOf(stock: StockInfo): string {
  return stock.displaySymbol || toQualifiedCode(stock)
}

/** Only coins have a venue, and only where the edition names them. */
export function venueTextOf(stock: StockInfo): string | undefined {
  return SHOW_CRYPTO_VENUE_TAG ? VENUE_NAMES.get(resolveMarketDataSource(stock)) : undefined
}
