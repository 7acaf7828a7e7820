/*
 * Makes the given chart, or else the active one, the active chart and opens the stock picker for
 * it.
 */
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Lets the user choose a chart's instrument. */
export function requestStockPicker(chartIndex = useAppStore.getState().activeChartIndex): void {
  const { setActiveChartIndex, openStockPicker } = useAppStore.getState()
  setActiveChartIndex(chartIndex)
  openStockPicker(chartIndex === 0 ? 'select' : 'chart-override', chartIndex)
}
