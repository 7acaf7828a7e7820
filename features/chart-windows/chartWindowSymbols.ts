// An instrument on its way between windows carries only what tells it from others.
import { inferInstrumentType } from '#market-data/instruments/chartSymbolInfo.ts'
import type { ChartWindowSymbol } from '#packages/core/desktop/chartWindows.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** The desktop host refuses a longer one. */
const MAX_NAME_LENGTH = 64

type Named = Pick<ChartWindowSymbol, 'code' | 'market'>

export function toChartWindowSymbol({ code, name, market, type, instrumentId }: ChartWindowSymbol): ChartWindowSymbol {
  return withoutUndefined({
    code,
    name: name ? cutText(name, MAX_NAME_LENGTH) : undefined,
    market: market || undefined,
    type: type || undefined,
    instrumentId: instrumentId || undefined,
  }) as ChartWindowSymbol
}

/** Where one of the two names no market, the code decides alone. */
export function isSameWatchlistSymbol(a: Named | null | undefined, b: Named | null | undefined): boolean {
  if (!a || !b || a.code !== b.code) return false
  return !a.market || !b.market || a.market.toUpperCase() === b.market.toUpperCase()
}

/** The watchlist knows more of an instrument than what arrives from another window. */
export function resolveWatchlistEntry(symbol: ChartWindowSymbol): StockInfo {
  const watched = useAppStore.getState().watchlist.find((item) => isSameWatchlistSymbol(item, symbol))
  if (watched) return watched
  const { code, name = '', instrumentId } = symbol
  const market = normalizeMarketCode(symbol.market, code) ?? 'SH'
  const type = symbol.type ? normalizeAssetType(symbol.type) : inferInstrumentType(code, market)
  return { code, name, market, type, ...(instrumentId && { instrumentId }) }
}
