// Finds instruments in the catalogue, as the records that screens show.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { MAX_CATALOG_PAGE_ROWS, type CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { loadInstrumentCatalogByAssetClass, readCatalogPages } from './catalogClient.ts'
import { catalogInstrumentToStockInfo } from './catalogInstrumentToStockInfo.ts'
import { isInstrumentUnsupported } from './sources/isInstrumentUnsupported.ts'

interface UniverseQuery {
  keyword: string
  market?: MarketCode
  assetType?: AssetType
  limit: number
  /** Leaves out what cannot be opened on a chart. */
  pickerOnly?: boolean
}

/** Returns the best matches first. The service reads codes as people write them, names, and the pinyin of these. */
export async function searchUniverse(
  { keyword, market, assetType, limit, pickerOnly }: UniverseQuery,
  signal?: AbortSignal,
): Promise<{ items: StockInfo[] }> {
  // The catalogue has no filter for our markets and types, so a narrowed search picks from a full page.
  let pageRows = market || assetType ? MAX_CATALOG_PAGE_ROWS : limit
  const items: StockInfo[] = []
  for await (const { instruments } of readCatalogPages({ query: keyword }, () => pageRows, signal)) {
    const found = toStocks(pickerOnly ? instruments.filter(isActive) : instruments).filter(
      (item) =>
        item.market === (market ?? item.market) &&
        item.type === (assetType ?? item.type) &&
        !(pickerOnly && isInstrumentUnsupported(item)),
    )
    items.push(...found)
    if (items.length >= limit || pageRows === MAX_CATALOG_PAGE_ROWS) break
    // What can't be opened has taken the places of others: every match of "2" may begin with Taiwan's shares.
    pageRows = MAX_CATALOG_PAGE_ROWS
  }
  return { items: items.slice(0, limit) }
}

/** Returns the mainland's stocks, which a search by pinyin has to hold on the page. */
export async function loadStockList(): Promise<StockInfo[]> {
  return toStocks((await loadInstrumentCatalogByAssetClass('cn-stock')).filter(isActive))
}

function isActive({ status }: CatalogInstrument): boolean {
  return status !== 'inactive'
}

function toStocks(rows: readonly CatalogInstrument[]): StockInfo[] {
  return rows.flatMap((row) => catalogInstrumentToStockInfo(row) ?? [])
}
