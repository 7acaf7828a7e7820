import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { CUSTOM_TIMEFRAME_PREFIX } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol } from './chartSlots.ts'

/**
 * Moves the main chart off a timeframe that its instrument does not have, and the other charts off such a custom one.
 * Returns the new main timeframe, or null when it stays.
 */
export function coerceWorkspaceTimeframes(): string | null {
  const state = useAppStore.getState()
  const mustLeave = (chartIndex: number, timeframe: string) => {
    const symbol = chartCellSymbol(state, chartIndex)
    // The call auction is a view of its own, which no market lists among its bars.
    if (!symbol || timeframe === DEFAULT_TIMEFRAME || timeframe === 'call_auction') return false
    return !isExternalFeedChart(chartIdOf(chartIndex)) && !isTimeframeSupported(symbol, timeframe)
  }
  for (const [slot, timeframe] of Object.entries(state.chartTimeframeOverrides)) {
    if (timeframe.startsWith(CUSTOM_TIMEFRAME_PREFIX) && mustLeave(Number(slot), timeframe)) {
      state.setChartTimeframeOverride(Number(slot), DEFAULT_TIMEFRAME)
    }
  }
  if (!mustLeave(0, state.timeframe)) return null
  state.setTimeframe(DEFAULT_TIMEFRAME)
  return DEFAULT_TIMEFRAME
}
