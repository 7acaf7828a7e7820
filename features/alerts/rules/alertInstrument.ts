// A rule names its instrument by the qualified code alone. These find the rest.
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { buildChartSymbolInfo, inferInstrumentType, parseSymbolText } from '#market-data/instruments/chartSymbolInfo.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

/**
 * The workspace's own record where it has one, else the catalogue's. Until that has come, the record has no name, and
 * its market and kind are guessed from the code.
 */
export function stockOfCode(code: string): StockInfo {
  const workspace = useAppStore.getState()
  const key = symbolCodeKey(code)
  const known = [selectCurrentStock(workspace), ...workspace.watchlist].find((stock) => symbolCodeKey(stock) === key)
  if (known) return known
  const row = findRegisteredInstrument(code)
  const listed = row && catalogInstrumentToStockInfo(row)
  if (listed) return listed
  const parsed = parseSymbolText(code) ?? { code, market: 'FX' }
  return { ...parsed, name: '', displaySymbol: code, type: inferInstrumentType(parsed.code, parsed.market) }
}

/** The word that stands above the instrument's chart. */
export function instrumentLabel(stock: StockInfo): string {
  return instrumentDisplayTitle(stock).title
}

export function priceDecimalsOf(stock: StockInfo): number {
  return Math.round(Math.log10(buildChartSymbolInfo(stock).pricescale))
}
