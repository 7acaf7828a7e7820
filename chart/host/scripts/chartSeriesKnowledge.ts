import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { isReplayProjection } from '#chart/host/replay/shownSession.ts'
import type { Origin } from '#chart/indicators/manager/ResultPlacer.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'

/** Which bars a chart showed at one moment. Whoever runs a script takes this first, and passes it on with the result. */
export interface SeriesKnowledge {
  instrument: string
  timeframe: string
  adjustment: string
  phase: 'live' | 'replay'
  /** The time of the newest bar. In a replay that is the last revealed one. */
  time: number
  /** The result's bar indexes count in these. */
  bars: Origin
}

/** Null for a chart that is not mounted or has no bars. */
export function chartSeriesKnowledge(chartIndex: number): SeriesKnowledge | null {
  const context = chartSyncManager.controllerOf(chartIdOf(chartIndex))?.getContext()
  if (!context) return null
  const { time, open } = context.viewport.getAllCandles()
  const newestTime = time[lastKnownIndex(context.viewport)]
  if (newestTime === undefined) return null
  return {
    instrument: `${context.currentMarket}:${context.currentSymbolCode}`,
    timeframe: context.currentTimeframe,
    adjustment: useChartPreferencesStore.getState().klineAdjust,
    phase: isReplayProjection(chartIndex) ? 'replay' : 'live',
    time: newestTime,
    bars: { time, open },
  }
}

export function seriesKeyOf({ instrument, timeframe, adjustment }: SeriesKnowledge): string {
  return [instrument, timeframe, adjustment].join('|')
}

/** A result that was made from later bars than the chart has would tell a replay's ending. */
export function mayShowResult(source: SeriesKnowledge | null, chart: SeriesKnowledge | null): boolean {
  return !!source && !!chart && seriesKeyOf(source) === seriesKeyOf(chart) && source.time <= chart.time
}
