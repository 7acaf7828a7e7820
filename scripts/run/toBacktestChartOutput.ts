import type { SeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import type { ScriptRunOutput } from '#chart/host/scripts/scriptCommands.ts'
import { buildTradeMarkerShapes } from '#scripts/backtest/tradeMarkers.ts'
import { convertScriptResultToChartOutput } from '#scripts/runtime/output/convertScriptResultToChartOutput.ts'
import type { FinishedBacktest } from './runBacktest.ts'
import type { RunBars } from './RunBars.ts'

/**
 * What "script:result" needs to draw a backtest: the strategy's own outputs and its trades. `chart` is what the chart
 * showed when the run began. Its bars give way to the run's, by whose times the chart then places everything.
 */
export function toBacktestChartOutput(
  { report, scriptResult }: FinishedBacktest,
  bars: RunBars,
  scriptId: string,
  chart: SeriesKnowledge | null,
): { output: ScriptRunOutput; sourceKnowledge: SeriesKnowledge | null } {
  const executionArtifacts = buildTradeMarkerShapes(report, bars.warmupCount)
  return {
    output: { ...convertScriptResultToChartOutput(scriptResult, scriptId), executionArtifacts },
    sourceKnowledge: chart && { ...chart, bars: bars.candles },
  }
}
