import { openQuickSearch } from '#chart/host/quick-search/quickSearchRequest.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { MODALS, STOCK_PICKER_ROW_ID } from '#workbench/places/modals.ts'

/** Lets the user choose a chart's instrument: in the picker if the workbench has one, and else in the quick search. */
export function requestStockPicker(chartIndex = useAppStore.getState().activeChartIndex): void {
  const { setActiveChartIndex, openStockPicker } = useAppStore.getState()
  setActiveChartIndex(chartIndex)
  if (pickerRow()) openStockPicker(chartIndex === 0 ? 'select' : 'chart-override', chartIndex)
  else openQuickSearch(chartIndex)
}

export function preloadStockPicker(): void {
  pickerRow()?.screen.preload()
}

function pickerRow() {
  return MODALS.find(({ id }) => id === STOCK_PICKER_ROW_ID)
}
