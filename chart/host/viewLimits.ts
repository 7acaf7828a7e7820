// What a chart's view can't show over the bars, and why.
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import { SUB_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'

/** "view" stands for the intraday view, and "chartType" for a type that draws elements of its own in place of bars. */
export type ViewLimit = 'view' | 'chartType'

/** The texts for indicators and research tools. */
export const VIEW_LIMIT_KEYS: Record<ViewLimit, string> = {
  view: 'chartUi.indicator.notInIntraday',
  chartType: 'chartUi.indicator.notOnChartType',
}

/** Says why nothing is drawn over the bars. */
export function viewLimitOf(state: AppState, timeframe: string): ViewLimit | null {
  if (timeframe === 'intraday') return 'view'
  return isDerivedChartType(state.chartSettings.chartType) ? 'chartType' : null
}

/** Says why an indicator or a research tool that is switched on can't be seen on the chart. */
export function indicatorLimitOf(type: string, state: AppState, chartIndex = state.activeChartIndex): ViewLimit | null {
  const limit = viewLimitOf(state, chartTimeframeOf(state, chartIndex))
  // Panels show on both, except for that of the volume beside derived elements.
  if (SUB_INDICATOR_TYPE_SET.has(type)) return limit === 'chartType' && type === 'VOL' ? limit : null
  // The lamp of the resonance stands beside the elements.
  return limit === 'chartType' && type === 'RESONANCE' ? null : limit
}
