// How a screen opens an instrument that it knows only by reference, as a news item does.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { catalogInstrumentToStockInfo } from './catalogInstrumentToStockInfo.ts'
import { fetchInstrumentBindings } from './resolveInstrument.ts'

interface InstrumentReference {
  displaySymbol: string
  market: string
  instrumentId?: string
}

export function openStockByCode({ code, market }: { code: string; market: string }): void {
  resolveAndOpenStock({ displaySymbol: code, market })
}

export function resolveAndOpenStock(reference: InstrumentReference, signal?: AbortSignal): void {
  void fetchInstrumentBindings(reference, signal).then((row) => {
    if (!signal?.aborted) openResolvedStockOrPicker(row && catalogInstrumentToStockInfo(row))
  })
}

/** Returns whether the catalogue has the instrument. Where it doesn't, nothing changes. */
export async function openInstrumentById(instrumentId: string): Promise<boolean> {
  const row = await fetchInstrumentBindings({ displaySymbol: '', market: '', instrumentId })
  const stock = row && catalogInstrumentToStockInfo(row)
  if (stock) void selectChartSymbol(stock)
  return Boolean(stock)
}

/** Without an instrument, the picker opens, so that the user can look for it. */
export function openResolvedStockOrPicker(stock?: StockInfo | null): void {
  if (stock) void selectChartSymbol(stock)
  else useAppStore.getState().openStockPicker('select')
}
