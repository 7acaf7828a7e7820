/*
 * Checks bars and hands them to the chart sessions of the workspace store, which holds the candles
 * and has the last word on each write. A load takes an id from `beginRequest` and passes it back
 * with its bars, so that an answer to a superseded request can be refused. An accepted commit also
 * notes its time, which `isSettling` reads, and announces the bars on the event bus. Patches and
 * appends do neither.
 */
import { isUsableCandleFact } from '#market-data/bars/candleFacts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import type {
  PatchTailOptions,
  PrependCandlesOptions,
  ReplaceCandlesOptions,
  SessionWriteOptions,
} from '#state/workspace/sessions/sessionSlice.ts'

const SETTLING_MS = 50

const log = createLogger('ChartSnapshotStore')
/**
 * Kept as a function and called afresh for each access, because a state object held here would go
 * stale at the store's next change.
 */
const workspace = useAppStore.getState

/**
 * The door through which loaders and live feeds put bars into the chart sessions of the workspace store. A batch with
 * one unusable bar is refused as a whole. The methods that return a boolean return whether the write was accepted.
 */
export class ChartSnapshotStore {
  /**
   * The time of each chart's last accepted commit, by chart id. It lives here and not in the
   * session.
   */
  private readonly committedAt = new Map<string, number>()

  constructor() {
    onStartFresh(() => this.committedAt.clear())
  }

  /** Returns the request's id. */
  beginRequest(chartId: string, symbol: StockInfo | null, timeframe: string): number {
    return workspace().beginChartSessionRequest(chartId, symbol, timeframe)
  }

  /**
   * The order matters: the time is noted and the event sent only after the store has accepted the
   * bars, so a refused batch leaves no trace but a warning.
   */
  commitSnapshot(chartId: string, bars: readonly Candle[], options: ReplaceCandlesOptions = {}): boolean {
    if (!areUsable(chartId, bars, 'commitSnapshot 拒绝非法 K 线事实')) return false
    const { freshness = bars.length > 0 ? 'fresh' : 'empty' } = options
    if (!workspace().replaceChartSessionCandles(chartId, bars, { ...options, freshness })) {
      this.logRefusal(chartId, bars.length, options)
      return false
    }
    const now = Date.now()
    this.committedAt.set(chartId, now)
    log.info('快照已提交', { chartId, bars: bars.length, source: freshness })
    // An empty commit is valid and starts the settling time too, but there is nothing visible to
    // announce.
    if (bars.length > 0) {
      eventBus.emit('market:data-visible', { source: 'kline', itemCount: bars.length, receivedAt: now })
    }
    return true
  }

  /** Merges the bars by their time. `mergeCandleFact` decides between two facts of one bar. */
  patchTail(chartId: string, bars: readonly Candle[], options?: PatchTailOptions): boolean {
    // The check comes first and short-circuits, so the store never sees a batch that fails it.
    return (
      areUsable(chartId, bars, 'patchTail 拒绝非法 OHLC') && workspace().patchChartSessionTail(chartId, bars, options)
    )
  }

  appendTail(chartId: string, bar: Candle, options?: PatchTailOptions): boolean {
    return (
      areUsable(chartId, [bar], 'appendTail 拒绝非法 OHLC') &&
      workspace().appendChartSessionCandle(chartId, bar, options)
    )
  }

  prependHistory(chartId: string, bars: readonly Candle[], options?: PrependCandlesOptions): boolean {
    return workspace().prependChartSessionCandles(chartId, bars, options)
  }

  finishRequest(chartId: string, requestId: number, options?: ReplaceCandlesOptions): boolean {
    return workspace().finishChartSessionRequest(chartId, requestId, options)
  }

  markNoMoreHistory(chartId: string): void {
    workspace().setChartSessionNoMoreHistory(chartId, true)
  }

  resetNoMoreHistory(chartId: string): void {
    workspace().setChartSessionNoMoreHistory(chartId, false)
  }

  setError(chartId: string, message: string | null, options?: SessionWriteOptions): boolean {
    return workspace().setChartSessionError(chartId, message, options)
  }

  getSession(chartId: string): ChartSession {
    return workspace().getChartSession(chartId)
  }

  getCandles(chartId: string): readonly Candle[] {
    return this.getSession(chartId).candles
  }

  isLoading(chartId: string): boolean {
    return this.getSession(chartId).loading
  }

  /** True for a moment after a commit, while the chart is still taking the new series in. */
  isSettling(chartId: string): boolean {
    // A chart without a commit gets an infinite age and so is not settling. After a commit at 1000
    // the answer is true at 1049 and false at 1050. A negative age, from a clock set back, counts
    // as not settling.
    const ageMs = Date.now() - (this.committedAt.get(chartId) ?? -Infinity)
    return ageMs >= 0 && ageMs < SETTLING_MS
  }

  /**
   * Puts the answer's id, symbol and timeframe beside the session's current ones, so that the log
   * shows which of them differ.
   */
  private logRefusal(chartId: string, bars: number, response: ReplaceCandlesOptions): void {
    const active = this.getSession(chartId)
    log.warn('快照提交被拒绝', {
      chartId,
      bars,
      responseRequestId: response.requestId,
      activeRequestId: active.requestId,
      responseSymbol: response.symbol?.code,
      activeSymbol: active.symbol?.code,
      responseTimeframe: response.timeframe,
      activeTimeframe: active.timeframe,
    })
  }
}

export const chartSnapshotStore = new ChartSnapshotStore()

/**
 * An empty batch passes, since `findIndex` then gives -1. Otherwise the warning names just the
 * first unusable bar: with bars 1 and 2 of three unusable, it gives the time of bar 1.
 */
function areUsable(chartId: string, bars: readonly Candle[], warning: string): boolean {
  const index = bars.findIndex((bar) => !isUsableCandleFact(bar))
  if (index >= 0) log.warn(warning, { chartId, candleTime: bars[index]?.time, batchSize: bars.length })
  return index < 0
}
