import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { MarketAuthority } from '#state/workspace/sessions/ChartSession.ts'

interface TrainedSeries {
  chartId: string
  symbol: StockInfo
  timeframe: string
  candles: readonly Candle[]
  authority: MarketAuthority | null
  noMoreHistory: boolean
  /** The last bar that the user may see. */
  cursorIndex: number
  /** The time that the user has reached, if that bar ends before it. */
  reachedTime?: number | null
}

/** Makes the chart replay these bars, whatever its own session holds. */
export function setReplaySnapshotFromTraining({
  chartId,
  symbol,
  timeframe,
  candles,
  authority,
  noMoreHistory,
  cursorIndex,
  reachedTime = null,
}: TrainedSeries): void {
  const session = useAppStore.getState().getChartSession(chartId)
  useAppStore.setState({
    replaySnapshot: {
      ...session,
      symbol,
      timeframe,
      candles,
      noMoreHistory,
      seriesSymbolKey: canonicalSymbolKey(symbol),
      seriesTimeframe: timeframe,
      marketAuthority: authority,
      loading: false,
      error: null,
      emptyMessage: null,
      dataVersion: session.dataVersion + 1,
      lastMutation: null,
      freshness: 'fresh',
      klineStatus: 'ready',
    },
    replayIndex: cursorIndex,
    replayCursorTime: candles[cursorIndex]!.time,
    replayPhase: -1,
    replayRebaseCutoffTime: reachedTime,
  })
}
