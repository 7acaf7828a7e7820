import { seriesOf } from '#market-data/bars/Series.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { chartIdOf, isChartSessionReady, type ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'

/** What a chart shows, as the agent names it. */
export type ChartSeries = Pick<AgentChartContext, 'instrumentId' | 'interval' | 'adjustment'>

/** Returns undefined for a chart without an instrument, or with one that has not been identified yet. */
export function chartSeriesOf(workspace: AppState, chartIndex: number): ChartSeries | undefined {
  const symbol = followedStock(workspace, chartIndex)
  if (!symbol) return undefined
  const interval = normalizeTimeframe(chartTimeframeOf(workspace, chartIndex))
  const session = workspace.chartSessions[chartIdOf(chartIndex)]
  const instrumentId = lowerText(symbol.instrumentId) || identityOfBars(session, symbol, interval)
  if (!instrumentId) return undefined
  return { instrumentId, interval, adjustment: agentAdjustmentOf(symbol, interval) }
}

export function agentAdjustmentOf(...series: Parameters<typeof seriesOf>): AgentChartContext['adjustment'] {
  const { adjust } = seriesOf(...series).dimensions
  return adjust === 'none' ? 'raw' : adjust
}

/** The identity that the data service gave with the chart's bars, if they are those of its instrument and interval. */
function identityOfBars(session: ChartSession | undefined, symbol: StockInfo, interval: string): string {
  const isOfChart =
    isSettledSession(session) &&
    session.seriesSymbolKey === canonicalSymbolKey(symbol) &&
    session.marketAuthority?.interval === interval
  return isOfChart ? lowerText(session.marketAuthority?.instrumentId) : ''
}

/** Whether the chart's bars are there, and not those of another series. */
export function isSettledSession(session: ChartSession | undefined): session is ChartSession {
  return isChartSessionReady(session) && session.freshness !== 'switching' && session.freshness !== 'empty'
}
