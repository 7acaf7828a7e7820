import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol, chartCountOf, chartTimeframeOf } from './chartSlots.ts'

const workspace = useAppStore.getState

/**
 * Moves each chart off a timeframe that its instrument does not have. Returns the new main timeframe, or null when it
 * stays.
 */
export function coerceWorkspaceTimeframes(): string | null {
  const isMainMoved = mustLeave(0)
  // The main chart comes first, since the others may follow it.
  if (isMainMoved) workspace().setTimeframe(DEFAULT_TIMEFRAME)
  for (let chartIndex = 1; chartIndex < chartCountOf(workspace().chartLayout); chartIndex++) {
    if (mustLeave(chartIndex)) workspace().setChartTimeframeOverride(chartIndex, DEFAULT_TIMEFRAME)
  }
  return isMainMoved ? DEFAULT_TIMEFRAME : null
}

function mustLeave(chartIndex: number): boolean {
  const symbol = chartCellSymbol(workspace(), chartIndex)
  const timeframe = chartTimeframeOf(workspace(), chartIndex, symbol)
  // The call auction is a view of its own, which no market lists among its bars.
  if (!symbol || timeframe === DEFAULT_TIMEFRAME || timeframe === 'call_auction') return false
  return !isExternalFeedChart(chartIdOf(chartIndex)) && !isTimeframeSupported(symbol, timeframe)
}
