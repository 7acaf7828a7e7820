// How a screen opens an instrument that it knows only by reference, as a news item does.
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openLookedUpSymbol } from '#state/workspace/symbols/openSymbol.ts'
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
  if (signal?.aborted) return
  const onMissing = () => signal?.aborted || openStockPicker()
  void openLookedUpSymbol(
    async (open) => {
      const row = await fetchInstrumentBindings(reference, signal ? AbortSignal.any([signal, open]) : open)
      return row && !signal?.aborted ? catalogInstrumentToStockInfo(row) : null
    },
    { onMissing },
  )
}

/** Returns whether the catalogue has the instrument. Where it doesn't, nothing changes. */
export async function openInstrumentById(instrumentId: string): Promise<boolean> {
  return new Promise((resolve) => {
    void openLookedUpSymbol(async (signal) => {
      const row = await fetchInstrumentBindings({ displaySymbol: '', market: '', instrumentId }, signal)
      if (!signal.aborted) resolve(row !== null)
      return row && catalogInstrumentToStockInfo(row)
      // Another one that was opened since needs no message about this one.
    }).finally(() => resolve(true))
  })
}

/** For an instrument that nobody has found, so that the user can look for it. */
export function openStockPicker(): void {
  useAppStore.getState().openStockPicker('select')
}
