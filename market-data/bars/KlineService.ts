import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import type { BacktestOptions } from '#market-data/facade/fetchBacktestCandles.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createAbortError, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { DataCacheManager, type KlineFreshnessStatus } from './cache/DataCacheManager.ts'
import { MAX_RECORD_AGE_MS } from './cache/KlineDatabase.ts'
import { KlineIndexedDbCache } from './cache/KlineIndexedDbCache.ts'
import { SeriesCaches } from './cache/SeriesCaches.ts'
import { resolveCacheTtlMs } from './freshness.ts'
import {
  abortedResult,
  EarlierHistory,
  seriesKeyOf,
  type EarlierOptions,
  type EnsureEarlierOptions,
} from './pipeline/EarlierHistory.ts'
import type { EarlierCandlesResult } from './pipeline/fetchEarlier.ts'
import type { FirstPageOptions, FirstPageResult } from './pipeline/FirstPageRead.ts'
import { KlineBackgroundUpdater, type IncrementalListener } from './pipeline/KlineBackgroundUpdater.ts'
import { KlineFetchPipeline } from './pipeline/KlineFetchPipeline.ts'
import { RequestThrottler } from './RequestThrottler.ts'
import { seriesOf } from './Series.ts'

const MAX_CONCURRENT_READS = 6
const PAUSE_BETWEEN_READS_MS = 50

interface ReadOptions extends FirstPageOptions {
  /** A reason for the log, such as "first-paint". */
  requestReason?: string
}

const log = createLogger('KlineService')

let shared: KlineService | undefined

onStartFresh(() => {
  shared?.destroy()
  shared = undefined
})

export function getKlineService(): KlineService {
  return (shared ??= new KlineService())
}

/**
 * The one door through which the page reads bars. It answers from the memory or the database where it can, fetches
 * only what is missing, and says in each result how good the answer is. Price adjustment and extended hours are those
 * of the chart preferences at the moment of the call.
 *
 * Identical reads share one request. A caller's signal ends that caller's wait; the read goes on and fills the caches.
 * The lists that are returned are shared with the caches, and must not be changed.
 */
export class KlineService extends Owner {
  private readonly throttler = new RequestThrottler(MAX_CONCURRENT_READS, PAUSE_BETWEEN_READS_MS)
  private readonly cache: DataCacheManager
  private readonly caches: SeriesCaches
  private readonly updater: KlineBackgroundUpdater
  private readonly pipeline: KlineFetchPipeline
  private readonly earlierHistory: EarlierHistory
  private readonly inflightRequests = new Map<string, Promise<FirstPageResult>>()
  private onIncrementalUpdate: IncrementalListener | null = null

  constructor(database = KlineIndexedDbCache.getInstance(), memoryCapacity?: number) {
    super()
    const lifetime = new AbortController()
    this.own(() => lifetime.abort())
    this.cache = this.own(new DataCacheManager(memoryCapacity))
    const caches = (this.caches = new SeriesCaches(this.cache, database))
    this.updater = new KlineBackgroundUpdater(caches, this.throttler, () => this.onIncrementalUpdate, lifetime.signal)
    this.pipeline = new KlineFetchPipeline(caches, this.throttler, this.updater, lifetime.signal)
    this.earlierHistory = new EarlierHistory(this.pipeline)
  }

  /** The newest bars of a series. Rejects with a `MarketDataError`, an abort, or the error of a full queue. */
  async getCandlesWithMeta(
    symbol: StockInfo,
    timeframe: string,
    signal?: AbortSignal,
    options: ReadOptions = {},
  ): Promise<FirstPageResult> {
    throwIfAborted(signal)
    if (isExternalFeedSymbol(symbol)) throw createAbortError('External-feed chart symbols are never fetched.')
    const series = seriesOf(symbol, timeframe)
    const { countBack, bypassLocalCache, forceRefresh, requestReason = 'untagged' } = options
    const key = `${series.requestKey}:${countBack ?? 'default'}${bypassLocalCache ? ':bypass' : ''}${forceRefresh ? ':force' : ''}`
    log.info('K线读取请求', series.name, requestReason, key)
    this.cache.recordRequest()

    let read = this.inflightRequests.get(key)
    if (read) {
      this.cache.recordDedup()
      log.info('K线读取合流 inflight 去重', key)
    } else {
      read = this.pipeline.fetchWithMeta(series, options).finally(() => this.inflightRequests.delete(key))
      this.inflightRequests.set(key, read)
    }
    return unlessAborted(read, signal)
  }

  async getCandles(
    symbol: StockInfo,
    timeframe: string,
    signal?: AbortSignal,
    options?: ReadOptions,
  ): Promise<Candle[]> {
    return (await this.getCandlesWithMeta(symbol, timeframe, signal, options)).candles
  }

  /** What the memory holds, however old it is. */
  getCachedCandles(symbol: StockInfo, timeframe: string): Candle[] | null {
    return this.cache.getCandles(seriesOf(symbol, timeframe).requestKey)
  }

  /** What the memory or else the database holds, however old it is. The service is not asked. */
  async getLocalCandles(symbol: StockInfo, timeframe: string): Promise<Candle[] | null> {
    return (
      this.getCachedCandles(symbol, timeframe) ?? this.caches.readStored(seriesOf(symbol, timeframe), MAX_RECORD_AGE_MS)
    )
  }

  /** At most `countBack` bars that start before `beforeMs`. Failures and aborts are told by the result's status. */
  async getEarlierCandles(
    symbol: StockInfo,
    timeframe: string,
    beforeMs: number,
    countBack: number,
    signal?: AbortSignal,
    options: EarlierOptions = {},
  ): Promise<EarlierCandlesResult> {
    if (isExternalFeedSymbol(symbol)) return abortedResult()
    return this.earlierHistory.getEarlierCandles(seriesOf(symbol, timeframe), { beforeMs, countBack }, signal, options)
  }

  /** The next page for a chart that is scrolled back. The service chooses its size, and reads ahead. */
  async ensureEarlierHistory(
    symbol: StockInfo,
    timeframe: string,
    beforeMs: number,
    options: EnsureEarlierOptions = {},
  ): Promise<EarlierCandlesResult & { pageBars: number }> {
    if (isExternalFeedSymbol(symbol)) return { candles: [], status: 'boundary', pageBars: 0 }
    return this.earlierHistory.ensureEarlierHistory(seriesOf(symbol, timeframe), beforeMs, options)
  }

  /** Closed bars, cached apart from those of the charts. `backtestMetaOf` tells how good and how complete they are. */
  async getCandlesForBacktest(
    symbol: StockInfo,
    timeframe: string,
    signal?: AbortSignal,
    options: BacktestOptions & { forceRefresh?: boolean } = {},
  ): Promise<Candle[]> {
    const { requestKey, dimensions } = seriesOf(symbol, timeframe, options)
    const { countBack = 'default', fullHistory, targetStartTime = 'default' } = options
    const key = `${requestKey}:backtest:${countBack}:${fullHistory ? 'full' : 'page'}:target-${targetStartTime}`
    const cached = !options.forceRefresh && this.cache.getCandles(key)
    if (cached) return cached
    const { fetchBacktestCandles } = await importWithRecovery(
      () => import('#market-data/facade/fetchBacktestCandles.ts'),
    )
    const candles = await fetchBacktestCandles(symbol, timeframe, signal, { ...options, ...dimensions })
    const now = Date.now()
    if (candles.length > 0)
      this.cache.set(key, { candles, timestamp: now, source: 'network', accessCount: 1, lastAccessTime: now })
    return candles
  }

  /** The one listener for the bars that background refreshes find. */
  setOnIncrementalUpdate(listener: IncrementalListener | null): void {
    this.onIncrementalUpdate = listener
  }

  clearPrefetchForSeries(symbol: StockInfo, timeframe: string): void {
    const left = seriesKeyOf(seriesOf(symbol, timeframe))
    this.earlierHistory.clearPrefetches((key) => key === left)
  }

  clearPrefetchTimersForSymbol(cacheKey: string): void {
    this.earlierHistory.clearPrefetches((key) => key.startsWith(`${cacheKey}:`))
  }

  getCacheKey(symbol: StockInfo): string {
    return canonicalSymbolKey(symbol)
  }

  getFreshnessStatus(symbol: StockInfo, timeframe: string): KlineFreshnessStatus {
    const { requestKey } = seriesOf(symbol, timeframe)
    const ttlMs = resolveCacheTtlMs(symbol, timeframe)
    return this.cache.getFreshnessStatus(requestKey, { ttlMs, isRefreshing: this.updater.isUpdating(requestKey) })
  }

  getStats() {
    return { ...this.cache.getStats(), pendingRequests: this.throttler.pending, activeRequests: this.throttler.active }
  }

  resetStats(): void {
    this.cache.resetStats()
  }

  getCacheDiagnostics() {
    return this.cache.getCacheDiagnostics()
  }

  /** Stops the cache's timers and ends every read, refresh and prefetch. */
  destroy(): void {
    this.dispose()
  }
}
