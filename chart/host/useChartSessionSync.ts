import { useChartCandleSync } from './bars/useChartCandleSync.ts'
import { useSubChartCandles } from './bars/useSubChartCandles.ts'
import { followWorkspace } from './controller/followWorkspace.ts'
import { useChartFeed, type HostedChart } from './HostedChart.ts'
import { useBuiltinIndicatorResults } from './indicators/useBuiltinIndicatorResults.ts'
import { useReplayChartBridge } from './replay/useReplayChartBridge.ts'

/**
 * The feeds that every chart runs from its start. They hear of a change in this order: the engine must have its settings
 * before its bars, and its bars before the replay's cursor, a result, or what `ChartUpkeep` adds after the first bars.
 * The indicators' panels take their places before those bars are drawn, which would otherwise shrink a moment later.
 */
export function useChartSessionSync(chart: HostedChart): void {
  useChartFeed(chart, followWorkspace)
  useChartCandleSync(chart)
  useSubChartCandles(chart)
  useReplayChartBridge(chart)
  useBuiltinIndicatorResults(chart)
}
