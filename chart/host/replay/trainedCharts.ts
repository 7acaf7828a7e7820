import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import type { Transience } from '#state/workspace/symbols/gridSlice.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

/** What a chart showed before a drill took it over. */
interface TrainedChart {
  symbol: StockInfo
  timeframe: string
  isTransient: Transience
  /** The canonical key of what the drill shows. */
  trainedKey: string
}

const trainedCharts = new Map<number, TrainedChart>()

onStartFresh(() => trainedCharts.clear())

/** Call it before the drill's own symbol is put on the chart. */
export function rememberTrainedChart(chartIndex: number, trainedSymbol: StockInfo): void {
  const { symbol, timeframe } = useAppStore.getState().getChartSession(chartIdOf(chartIndex))
  const trainedKey = canonicalSymbolKey(trainedSymbol)
  const before = trainedCharts.get(chartIndex)
  // A second question follows the first on the same chart, and the user still wants to return to their own instrument.
  if (before && canonicalSymbolKey(symbol) === before.trainedKey) before.trainedKey = trainedKey
  else if (symbol) {
    const isTransient = useAppStore.getState().currentSymbolTransient
    trainedCharts.set(chartIndex, { symbol, timeframe, isTransient, trainedKey })
  }
}

export function forgetTrainedChartSymbol(chartIndex: number): void {
  trainedCharts.delete(chartIndex)
}

/**
 * Returns the chart to what it showed, unless the user has opened something else since. Returns whether the chart was
 * changed. Call it after the replay has ended and the feed has let go of the chart.
 */
export function restoreTrainedChartSymbol(chartIndex: number): boolean {
  const trained = trainedCharts.get(chartIndex)
  trainedCharts.delete(chartIndex)
  const { replayMode, getChartSession, setTimeframe } = useAppStore.getState()
  const shown = getChartSession(chartIdOf(chartIndex)).symbol
  if (!trained || replayMode || canonicalSymbolKey(shown) !== trained.trainedKey) return false
  const isOther = canonicalSymbolKey(trained.symbol) !== trained.trainedKey
  // The question's symbol may lack the timeframe, so it has to go first.
  if (isOther)
    void selectChartSymbol(trained.symbol, { chartIndex, trusted: 'restore', transient: trained.isTransient })
  if (normalizeTimeframe(useAppStore.getState().timeframe) !== trained.timeframe) setTimeframe(trained.timeframe)
  return isOther
}
