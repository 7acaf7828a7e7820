import { useChartCandleSync } from './bars/useChartCandleSync.ts'
import { useSubChartCandles } from './bars/useSubChartCandles.ts'
import { followWorkspace } from './controller/followWorkspace.ts'
import { useChartFeed, type HostedChart } from './HostedChart.ts'
import { useBuiltinIndicatorResults } from './indicators/useBuiltinIndicatorResults.ts'
import { useDailyBasicSeries } from './live/useDailyBasicSeries.ts'
import { useQuotePriceLine } from './live/useQuotePriceLine.ts'
import { useQuoteTailBars } from './live/useQuoteTailBars.ts'
import { useSeriesAudit } from './live/useSeriesAudit.ts'
import { useStreamBars } from './live/useStreamBars.ts'
import { useReplayChartBridge } from './replay/useReplayChartBridge.ts'

/**
 * The feeds that every chart runs. They hear of a change in this order, which matters at its top: the engine must have
 * its settings before its bars, and its bars before the replay's cursor, a quote or a result.
 */
export function useChartSessionSync(chart: HostedChart): void {
  useChartFeed(chart, followWorkspace)
  useChartCandleSync(chart)
  useSubChartCandles(chart)
  useReplayChartBridge(chart)
  useQuotePriceLine(chart)
  useStreamBars(chart)
  useQuoteTailBars(chart)
  useSeriesAudit(chart)
  useDailyBasicSeries(chart)
  useBuiltinIndicatorResults(chart)
}
