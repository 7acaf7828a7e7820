// The record that the picker's lists hand around, and how all of them write it.
import type { PickerCatalogItem } from '#market-data/instruments/categories/pickerCategories.ts'
import { resolveMarketDataSource } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import { COIN_VENUE_NAMES, writtenCodeOf } from '#packages/core/instruments/coinVenues.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SHOW_CRYPTO_VENUE_TAG } from '#packages/core/markets/edition.ts'

export interface PickerInstrument extends StockInfo, Partial<Omit<PickerCatalogItem, keyof StockInfo>> {
  /** The key of the search scope that found it. */
  unifiedScopeKey?: string
}

/** Without the exchange, which `venueTextOf` names beside it. */
export function displayCodeOf(stock: StockInfo): string {
  return writtenCodeOf(stock).code
}

/** Only coins have a venue, and only where the edition names them. */
export function venueTextOf(stock: StockInfo): string | undefined {
  return SHOW_CRYPTO_VENUE_TAG ? COIN_VENUE_NAMES.get(resolveMarketDataSource(stock)) : undefined
}
