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
 * Returns the chart to what it showed. An instrument that the user has opened since stays, with the timeframe of before.
 * Returns whether the instrument was changed. Call it after the replay has ended and the feed has let go of the chart.
 */
export function restoreTrainedChartSymbol(chartIndex: number): boolean {
  const trained = trainedCharts.get(chartIndex)
  trainedCharts.delete(chartIndex)
  if (!trained || useAppStore.getState().replayMode) return false
  const { symbol, trainedKey, isTransient: transient } = trained
  const isOther = shownKeyOf(chartIndex) === trainedKey && canonicalSymbolKey(symbol) !== trainedKey
  // The question's symbol may lack the timeframe, so it has to go first.
  if (isOther) void selectChartSymbol(symbol, { chartIndex, trusted: 'restore', transient })
  const { timeframe, setTimeframe } = useAppStore.getState()
  if (normalizeTimeframe(timeframe) !== trained.timeframe) setTimeframe(trained.timeframe)
  return isOther
}

/** Whether the chart shows the drill that it was remembered for. */
export function isTrainedSymbolShown(chartIndex: number): boolean {
  return shownKeyOf(chartIndex) === trainedCharts.get(chartIndex)?.trainedKey
}

function shownKeyOf(chartIndex: number): string {
  return canonicalSymbolKey(useAppStore.getState().getChartSession(chartIdOf(chartIndex)).symbol)
}
