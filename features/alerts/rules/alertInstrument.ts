// A rule names its instrument by the qualified code alone. These find the rest.
import { buildChartSymbolInfo, inferInstrumentType, parseSymbolText } from '#market-data/instruments/chartSymbolInfo.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

/** The workspace's own record where it has one, else one that is read from the code. */
export function stockOfCode(code: string, name = code): StockInfo {
  const workspace = useAppStore.getState()
  const key = symbolCodeKey(code)
  const known = [selectCurrentStock(workspace), ...workspace.watchlist].find((stock) => symbolCodeKey(stock) === key)
  if (known) return known
  const parsed = parseSymbolText(code) ?? { code, market: 'FX' }
  return { ...parsed, name, displaySymbol: code, type: inferInstrumentType(parsed.code, parsed.market) }
}

/** The word that stands above the instrument's chart. */
export function instrumentLabel(stock: StockInfo): string {
  return instrumentDisplayTitle(stock).title
}

export function priceDecimalsOf(stock: StockInfo): number {
  return Math.round(Math.log10(buildChartSymbolInfo(stock).pricescale))
}
