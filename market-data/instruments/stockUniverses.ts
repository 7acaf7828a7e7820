// The complete lists of stocks from which training draws its questions. The catalogue also answers visitors.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { loadInstrumentCatalogByAssetClass } from './catalogClient.ts'
import { catalogInstrumentToStockInfo } from './catalogInstrumentToStockInfo.ts'

export function fetchAShareUniverse(): Promise<StockInfo[]> {
  return fetchUniverse('cn-stock')
}

export function fetchUsStockUniverse(): Promise<StockInfo[]> {
  return fetchUniverse('us-stock')
}

/** Stocks that have been delisted are left out. */
async function fetchUniverse(assetClass: string): Promise<StockInfo[]> {
  const rows = await loadInstrumentCatalogByAssetClass(assetClass)
  return rows.filter(({ status }) => status !== 'inactive').flatMap((row) => catalogInstrumentToStockInfo(row) ?? [])
}
