import { t } from '#app/i18n/i18n.ts'
import type { KlineCacheEntry } from '#market-data/bars/cache/DataCacheManager.ts'
import { MAX_RECORD_AGE_MS } from '#market-data/bars/cache/KlineDatabase.ts'
import type { SeriesCaches } from '#market-data/bars/cache/SeriesCaches.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import type { CooldownGate } from '#market-data/bars/CooldownGate.ts'
import {
  coversCurrentSession,
  followsAShareClock,
  isTradingNow,
  resolveCacheTtlMs,
} from '#market-data/bars/freshness.ts'
import { BAR_SIZES, hasFirstPageTarget, isSparse, timeframeClassOf } from '#market-data/bars/options.ts'
import type { RequestPriority, RequestThrottler } from '#market-data/bars/RequestThrottler.ts'
import type { Series } from '#market-data/bars/Series.ts'
import type { CandleQualityMeta } from '#market-data/facade/candleQuality.ts'
import { fetchCandlesFirstPage, fetchEarlierCandlePage, type CandlePage } from '#market-data/facade/candleReads.ts'
import { createMarketDataError, isServiceOutOfReach, MarketDataError } from '#market-data/facade/MarketDataError.ts'
import { dataVenueOf } from '#market-data/instruments/isTimeframeSupported.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { findFirstPageTiming, timePhase } from '#services/data/firstPageTiming.ts'
import type { KlineBackgroundUpdater } from './KlineBackgroundUpdater.ts'
import { isOffline } from '#services/http/reachability.ts'
import { readWithRetries } from './readWithRetries.ts'

const URGENT_DATABASE_WAIT_MS = 80
const URGENT_MAX_RECORD_AGE_MS = DAY_MS
/** How long an urgent read waits for the refresh of a stale series. */
const REFRESH_WAIT_MS = { tradingDaysOrWeeks: 2500, other: 1500 }
/** A series from the database counts as fresh for so long, which gives its refresh time to arrive. */
const STORED_COPY_FRESH_MS = 5000
/** A first page is topped up when it has less than this share of what was asked for, and fewer than so many bars. */
const TOP_UP_BELOW = { share: 0.15, bars: 30 }
const FLAT_BAR_THRESHOLD = 5
const FLAT_BAR_SHARE = 0.1
const GOLD = /^XAU\/?USD$/

/** The parts of the bar service that its reads work with. */
export interface PipelineParts {
  caches: SeriesCaches
  throttler: RequestThrottler
  updater: KlineBackgroundUpdater
  forcedRefreshes: CooldownGate
  /** Ends every read when the service is destroyed. */
  lifetime: AbortSignal
}

export interface FirstPageOptions {
  /** Passes the memory cache by. The database may still answer, unless `bypassLocalCache` is set too. */
  forceRefresh?: boolean | undefined
  /** Only the service's own bars will do. No local copy is served, not even when the service fails. */
  bypassLocalCache?: boolean | undefined
  requestPriority?: RequestPriority | undefined
  countBack?: number | undefined
}

export interface FirstPageResult {
  /** Oldest first. The list is shared with the cache and must not be changed. */
  candles: Candle[]
  meta: CandleQualityMeta
  source: 'memory' | 'indexeddb' | 'network'
}

type LocalCopy = Omit<FirstPageResult, 'meta'>

const log = createLogger('KlineService')

/**
 * One read of the newest bars of a series. It asks the memory, then the database, then the network. A local copy that
 * is not good enough to be served is kept on the way, and is served after all, marked stale, when the network fails.
 */
export class FirstPageRead {
  private readonly ttlMs: number
  private readonly countBack: number
  private readonly isUrgent: boolean
  /** A local copy that lacks only the newest bars. */
  private refreshFallback: LocalCopy | undefined
  private sparseIdbFallback: LocalCopy | undefined
  private shouldForceBackendRefresh = false
  private forceBackendRefreshUnthrottled = false

  constructor(
    private readonly parts: PipelineParts,
    private readonly series: Series,
    private readonly options: FirstPageOptions,
  ) {
    const { countBack = NaN, requestPriority } = options
    this.ttlMs = resolveCacheTtlMs(series.symbol, series.period)
    this.countBack = Number.isFinite(countBack) && countBack > 0 ? countBack : BAR_SIZES.firstPage
    this.isUrgent = requestPriority === 'urgent'
  }

  async run(): Promise<FirstPageResult> {
    const { symbol } = this.series
    const timing = findFirstPageTiming(symbol.instrumentId, toQualifiedCode(symbol))
    const local = await timePhase(timing, 'localCacheMs', this.tryLocalLayers())
    if (local) return local
    if (isOffline()) return this.handleOfflineFallback()

    const { throttler, lifetime } = this.parts
    const priority = this.options.requestPriority ?? 'high'
    try {
      return await throttler.enqueue(() => this.executeNetworkFetch(), { priority, signal: lifetime })
    } catch (error) {
      return this.handleFailure(error)
    }
  }

  private async tryLocalLayers(): Promise<FirstPageResult | undefined> {
    const { forceRefresh, bypassLocalCache } = this.options
    const passOver = this.reasonToPassOverCaches()
    if (passOver) log.debug(`[本地缓存跳过] ${this.series.name} ${passOver}`)
    const inMemory = forceRefresh || bypassLocalCache || passOver ? undefined : await this.tryMemoryCacheFirst()
    if (inMemory) return inMemory
    this.parts.caches.memory.recordMiss()
    return bypassLocalCache ? undefined : this.tryIndexedDbFirst({ mayServe: !passOver })
  }

  private reasonToPassOverCaches(): string | undefined {
    const { symbol } = this.series
    if (GOLD.test(symbol.code)) return 'XAUUSD 首屏网络优先'
    const needsLiveBar = this.isUrgent && followsAShareClock(symbol) && isTradingNow(symbol)
    return needsLiveBar ? 'A股盘中首屏等待服务端liveCandle' : undefined
  }

  private async tryMemoryCacheFirst(): Promise<FirstPageResult | undefined> {
    const { series } = this
    const { memory } = this.parts.caches
    const candles = memory.getCandles(series.requestKey)
    if (!candles || !this.isFitToServe({ candles, source: 'memory' })) return undefined

    const entry = memory.get(series.requestKey)!
    const isFresh = Date.now() - entry.timestamp < this.ttlMs
    // The series may have been cached by a reader that wanted only its last few bars.
    const targetCount = Math.min(
      BAR_SIZES.firstPageTarget,
      hasFirstPageTarget(series.period) ? Infinity : this.countBack,
    )
    const isShort = candles.length < targetCount && !entry.isWholeHistory
    if (isFresh) memory.recordHit()
    else memory.recordStaleHit()
    if (isFresh && !isShort && !this.isUrgent && series.period !== '1d') return resultOf(entry)

    const refresh = this.parts.updater.backgroundUpdate(series)
    if (isFresh || isShort || !this.isUrgent) return resultOf(entry)
    const isDaysOrWeeks = ['daily', 'weekly'].includes(timeframeClassOf(series.period))
    await orNothingAfter(
      REFRESH_WAIT_MS[isDaysOrWeeks && isTradingNow(series.symbol) ? 'tradingDaysOrWeeks' : 'other'],
      refresh,
    )
    return resultOf(memory.get(series.requestKey) ?? entry)
  }

  private async tryIndexedDbFirst({ mayServe }: { mayServe: boolean }): Promise<FirstPageResult | undefined> {
    const { series, ttlMs } = this
    const { caches, updater } = this.parts
    const stored = await (this.isUrgent
      ? orNothingAfter(URGENT_DATABASE_WAIT_MS, caches.readStored(series, URGENT_MAX_RECORD_AGE_MS))
      : caches.readStored(series, ttlMs * (hasFirstPageTarget(series.period) ? 3 : 2)))
    if (!stored) return undefined
    const copy = { candles: stored.slice(-BAR_SIZES.localServingCap), source: 'indexeddb' } as const
    if (!this.isFitToServe(copy)) return undefined
    if (!mayServe) {
      this.refreshFallback ??= copy
      return undefined
    }

    const meta = staleMeta('indexeddb_cache_without_quality_envelope')
    const now = Date.now()
    const timestamp = now - ttlMs + STORED_COPY_FRESH_MS
    caches.memory.set(series.requestKey, { ...copy, historyMeta: meta, timestamp, accessCount: 1, lastAccessTime: now })
    log.debug(`[IndexedDB hit] ${series.name}, ${copy.candles.length} bars`)
    void updater.backgroundUpdate(series)
    return { ...copy, meta }
  }

  /** A copy that is not fit is discarded, or kept as a fallback. */
  private isFitToServe(copy: LocalCopy): boolean {
    const { series } = this
    const { candles, source } = copy
    const found = `${series.name} layer=${source} bars=${candles.length}`
    if (isDegradedHyperliquidDaily(series, candles)) {
      log.warn(`[Hyperliquid 日线脏缓存丢弃] ${found}`)
      this.parts.caches.discard(series)
      this.shouldForceBackendRefresh = this.forceBackendRefreshUnthrottled = true
    } else if (isSparse(series.period, candles.length)) {
      log.debug(`[IndexedDB 稀疏命中] ${found}，跳过直出并请求网络全量`)
      this.sparseIdbFallback = copy
    } else if (!coversCurrentSession(series.symbol, series.period, candles)) {
      log.debug(`[首屏缓存疑似缺今日] ${found}，跳过直出并请求网络全量`)
      this.refreshFallback ??= copy
      this.shouldForceBackendRefresh = true
    } else {
      return true
    }
    return false
  }

  private async executeNetworkFetch(): Promise<FirstPageResult> {
    const { series, countBack } = this
    const { symbol, timeframe, dimensions, name } = series
    const startedAt = Date.now()
    const isForced = this.admitsForcedRefresh()
    const page = await readWithRetries(
      series,
      (signal, failedAttempts) =>
        fetchCandlesFirstPage(symbol, timeframe, signal, {
          ...dimensions,
          countBack,
          forceRefresh: isForced || failedAttempts > 0,
        }),
      { signal: this.parts.lifetime, retriesNetwork: true, waitsForWarming: !this.refreshFallback },
    )
    if (page.candles.length === 0) {
      const fallback = this.refreshFallback ?? this.sparseIdbFallback
      if (fallback) log.warn(`[网络无数据] ${name}，${fallback.candles.length} 条稀疏缓存`)
      return fallback ? { ...fallback, meta: staleMeta('empty_origin_fallback') } : { ...page, source: 'network' }
    }

    const { caches } = this.parts
    const isTail = this.options.bypassLocalCache && countBack < BAR_SIZES.firstPage
    const stored = (
      isTail ? caches.storeTail(series, page) : caches.storeFirstPage(series, page, this.refreshFallback?.candles)
    )?.candles
    // What is stored may be more complete than a page that the service doubts.
    const candles =
      stored && page.meta.degraded ? stored.slice(countBefore(stored, page.candles[0]!.time)) : page.candles
    const toppedUp = stored && (await this.handleFirstPageBackfillIfNeeded(page))
    log.info('[首屏 K 线] 网络加载完成', {
      name,
      market: symbol.market,
      bars: candles.length,
      ms: Date.now() - startedAt,
    })
    return { candles: toppedUp ?? candles, meta: page.meta, source: 'network' }
  }

  /** A series that merely lacks today's bars forces the service at most once in a while. */
  private admitsForcedRefresh(): boolean {
    const { requestKey, name } = this.series
    const force = this.options.forceRefresh || this.options.bypassLocalCache || this.forceBackendRefreshUnthrottled
    if (!force && !this.shouldForceBackendRefresh) return false
    const isAdmitted = this.parts.forcedRefreshes.admit(requestKey, { force })
    log.debug(isAdmitted ? `[强制刷新] ${name}` : `[强制刷新节流] ${name} 30s 内已请求过 forceRefresh，本次跳过`)
    return isAdmitted
  }

  /** Returns the series with an earlier page in front when the first page is far too short, and nothing otherwise. */
  private async handleFirstPageBackfillIfNeeded({ candles, hasMore }: CandlePage): Promise<Candle[] | undefined> {
    const { series, countBack } = this
    const { symbol, timeframe, dimensions, name } = series
    const isShort = candles.length < Math.min(countBack * TOP_UP_BELOW.share, TOP_UP_BELOW.bars)
    if (!isShort || !hasMore || !hasFirstPageTarget(series.period)) return undefined

    log.info(`[首屏数据不足] ${name}，仅 ${candles.length}/${countBack} 根，等待补拉完成`)
    const { caches, lifetime } = this.parts
    const beforeMs = candles[0]!.time
    const options = { ...dimensions, countBack: BAR_SIZES.firstPageTarget }
    try {
      const read = (signal: AbortSignal) => fetchEarlierCandlePage(symbol, timeframe, beforeMs, signal, options)
      const earlier = await readWithRetries(series, read, { signal: lifetime, waitsForWarming: false })
      if (!earlier.adjustDegraded) caches.mergeIntoMemoryCache(series, earlier.bars, beforeMs)
      const merged = caches.memory.get(series.requestKey)?.candles ?? []
      if (merged.length <= candles.length) return undefined
      caches.persist(series, merged)
      log.info(`[首屏补拉完成] ${name}: 补拉 ${earlier.bars.length} 根，总计 ${merged.length} 根K线`)
      return merged
    } catch (error) {
      if (isWarming(error)) log.info(`[首屏补拉排队] ${name}，保留当前 ${candles.length} 根 K 线`)
      else if (!isAbortError(error)) log.warn(`[首屏补拉失败] ${name}:`, error)
      return undefined
    }
  }

  private async handleOfflineFallback(): Promise<FirstPageResult> {
    const { name } = this.series
    const copy = await this.findLocalCopy()
    if (!copy) {
      log.info(`[离线模式] ${name}，本地无任何缓存可用，抛出 OFFLINE`)
      throw createMarketDataError('OFFLINE', t('dataUi.pipeline.offlineNoCache'))
    }
    log.info(`[离线模式] ${name}，返回 ${copy.candles.length} 条 stale 缓存`)
    return { ...copy, meta: staleMeta('offline_fallback') }
  }

  /** A refusal, such as an unknown instrument or a missing sign-in, stands. */
  private async handleFailure(error: unknown): Promise<FirstPageResult> {
    const { name } = this.series
    const isRefusal = error instanceof MarketDataError && !isServiceOutOfReach(error) && !isWarming(error)
    const copy = !isAbortError(error) && !isRefusal && (await this.findLocalCopy())
    if (!copy) throw error
    if (!isWarming(error)) {
      log.info(`[网络异常] ${name}，${copy.candles.length} 条稀疏缓存`)
      return { ...copy, meta: staleMeta('network_error_fallback') }
    }
    if (copy === this.sparseIdbFallback) throw error
    log.info(`[回补期间保留本地历史] ${name}，${copy.candles.length} 根可用 K 线`)
    return { ...copy, meta: { ...staleMeta('warming_refresh_fallback'), readiness: 'warming' } }
  }

  /** Now that nothing better will come, a copy that was passed over, too old or too slow to arrive will do. */
  private async findLocalCopy(): Promise<LocalCopy | undefined> {
    if (this.options.bypassLocalCache) return undefined
    const { caches } = this.parts
    const inMemory = caches.memory.getCandles(this.series.requestKey)
    if (inMemory) return { candles: inMemory, source: 'memory' }
    const known = this.refreshFallback ?? this.sparseIdbFallback
    if (known) return known
    const stored = await caches.readStored(this.series, MAX_RECORD_AGE_MS)
    return stored ? { candles: stored, source: 'indexeddb' } : undefined
  }
}

function resultOf({ candles, historyMeta }: KlineCacheEntry): FirstPageResult {
  return { candles, meta: historyMeta ?? staleMeta('memory_cache_without_quality_envelope'), source: 'memory' }
}

function staleMeta(degradedReason: string): CandleQualityMeta {
  return { degraded: true, stale: true, readiness: 'stale', degradedReason }
}

function isWarming(error: unknown): boolean {
  return error instanceof MarketDataError && error.code === 'KLINE_WARMING'
}

/** This venue's days were once filled in from its quotes, as flat bars without volume. */
function isDegradedHyperliquidDaily({ symbol, period }: Series, candles: Candle[]): boolean {
  if (period !== '1d' || candles.length <= FLAT_BAR_THRESHOLD || !dataVenueOf(symbol, ['hyperliquid'])) return false
  const closed = candles.slice(0, -1)
  let [flatCount, run] = [0, 0]
  for (const { open, high, low, close, volume, _degradedOhlc } of closed) {
    const isFlat = close > 0 && open === close && high === close && low === close && !(volume > 0)
    flatCount += Number(isFlat)
    run = isFlat ? run + 1 : 0
    if (_degradedOhlc || run >= FLAT_BAR_THRESHOLD) return true
  }
  return flatCount >= Math.max(FLAT_BAR_THRESHOLD, closed.length * FLAT_BAR_SHARE)
}

/** The work goes on after the limit, and may still fill the caches. */
function orNothingAfter<Result>(limitMs: number, work: Promise<Result>): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, limitMs, undefined)
    void work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
