// What happens when the user picks or stars an instrument, in any list of the workspace.
import { createContext, use, useMemo, type SyntheticEvent } from 'react'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { addToActiveGroup, toastWatchlistAddResult } from '#features/watchlist/addToWatchlist.ts'
import {
  isInstrumentUnsupported,
  warnUnsupportedInstrument,
} from '#market-data/instruments/sources/isInstrumentUnsupported.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

interface PickerSelectOptions {
  /** Goes before the chart for which the picker was opened. */
  chartIndex?: number
  /** The default is to close in the phone layout only. */
  closeOnSelect?: boolean
}

/** A screen provides a function here to receive the picks of every picker below it, in place of the charts. */
export const PickerSelectOverrideContext = createContext<((stock: StockInfo) => void) | null>(null)

export function usePickerSelect({ chartIndex, closeOnSelect }: PickerSelectOptions = {}) {
  const override = use(PickerSelectOverrideContext)
  const isPhone = usePhoneLayout()
  const watchlist = useAppStore((state) => state.watchlist)
  const watchlistCodes: ReadonlySet<string> = useMemo(() => new Set(watchlist.map(watchlistEntryKey)), [watchlist])

  function handleSelect(stock: StockInfo): void {
    if (!canUseStock(stock)) return
    if (override) override(stock)
    else openPick(stock, { chartIndex, closeOnSelect: closeOnSelect ?? isPhone })
  }

  return { handleSelect, handleToggleStar, watchlistCodes, canUseStock }
}

function canUseStock(stock: StockInfo): boolean {
  const isUnsupported = isInstrumentUnsupported(stock)
  if (isUnsupported) warnUnsupportedInstrument(stock)
  return !isUnsupported
}

function openPick(stock: StockInfo, { chartIndex, closeOnSelect }: PickerSelectOptions): void {
  const workspace = useAppStore.getState()
  const mode = workspace.stockPickerMode
  if (mode === 'watchlist') addToActiveGroup(stock)
  const target = mode === 'chart-override' ? (chartIndex ?? workspace.stockPickerChartIndex) : null
  void selectChartSymbol(stock, { chartIndex: target ?? 0 })
  if (closeOnSelect || target !== null) workspace.closeStockPicker()
}

function handleToggleStar(event: SyntheticEvent, stock: StockInfo): void {
  event.stopPropagation()
  if (!canUseStock(stock)) return
  const { watchlist, addToWatchlist, removeFromWatchlist } = useAppStore.getState()
  const code = watchlistEntryKey(stock)
  if (watchlist.some((item) => watchlistEntryKey(item) === code)) removeFromWatchlist(code)
  else toastWatchlistAddResult(addToWatchlist(stock), stock)
}
