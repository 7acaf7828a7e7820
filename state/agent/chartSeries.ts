import { seriesOf } from '#market-data/bars/Series.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'

/** What a chart shows, as the agent names it. */
export type ChartSeries = Pick<AgentChartContext, 'instrumentId' | 'interval' | 'adjustment'>

/** Returns undefined for a chart without an instrument, or with one that has not been identified yet. */
export function chartSeriesOf(workspace: AppState, chartIndex: number): ChartSeries | undefined {
  const symbol = followedStock(workspace, chartIndex)
  const instrumentId = lowerText(symbol?.instrumentId)
  if (!symbol || !instrumentId) return undefined
  const interval = normalizeTimeframe(chartTimeframeOf(workspace, chartIndex))
  return { instrumentId, interval, adjustment: agentAdjustmentOf(symbol, interval) }
}

export function agentAdjustmentOf(...series: Parameters<typeof seriesOf>): AgentChartContext['adjustment'] {
  const { adjust } = seriesOf(...series).dimensions
  return adjust === 'none' ? 'raw' : adjust
}
