import { t } from '#app/i18n/i18n.ts'
import type { KlineCacheEntry } from '#market-data/bars/cache/DataCacheManager.ts'
import type { SeriesCaches } from '#market-data/bars/cache/SeriesCaches.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import { BAR_SIZES } from '#market-data/bars/options.ts'
import type { RequestThrottler } from '#market-data/bars/RequestThrottler.ts'
import type { Series } from '#market-data/bars/Series.ts'
import { seriesWarningKey } from '#market-data/facade/candleQuality.ts'
import { fetchCandlesFirstPage, type CandlePage } from '#market-data/facade/candleReads.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'

const TIMEOUT_MS = 30_000

/** Gets the bars from the last one that was cached on. `cacheKey` is the instrument's `canonicalSymbolKey`. */
export type IncrementalListener = (cacheKey: string, timeframe: string, bars: Candle[]) => void

const log = createLogger('KlineService')

/**
 * Refreshes a series that has been served from a cache, so that the user sees bars at once and current bars a moment
 * later. A refresh never rejects: when it fails, the cached series stays and the status bar is told.
 */
export class KlineBackgroundUpdater {
  private readonly backgroundUpdating = new Map<string, Promise<void>>()

  constructor(
    private readonly caches: SeriesCaches,
    private readonly throttler: RequestThrottler,
    private readonly getListener: () => IncrementalListener | null,
    /** Aborting this signal ends every refresh. */
    private readonly lifetime: AbortSignal,
  ) {}

  isUpdating(requestKey: string): boolean {
    return this.backgroundUpdating.has(requestKey)
  }

  /** Joins the series' refresh when one is under way. Two at once could store their pages in the wrong order. */
  backgroundUpdate(series: Series): Promise<void> {
    const { requestKey } = series
    const update =
      this.backgroundUpdating.get(requestKey) ??
      this.executeBackgroundUpdate(series).finally(() => this.backgroundUpdating.delete(requestKey))
    this.backgroundUpdating.set(requestKey, update)
    return update
  }

  private async executeBackgroundUpdate(series: Series): Promise<void> {
    const { symbol, timeframe, requestKey, dimensions } = series
    if (this.lifetime.aborted || isExternalFeedSymbol(symbol)) return
    const { memory } = this.caches
    memory.protect(requestKey)
    memory.recordBackgroundUpdate()
    const timeout = new AbortController()
    const timer = setTimeout(() => {
      log.warn(`[后台更新超时] ${requestKey} 超过 30 秒，已中止请求`)
      timeout.abort()
    }, TIMEOUT_MS)
    const signal = AbortSignal.any([this.lifetime, timeout.signal])
    try {
      const read = () =>
        fetchCandlesFirstPage(symbol, timeframe, signal, { ...dimensions, countBack: BAR_SIZES.firstPage })
      const page = await this.throttler.enqueue(read, { priority: 'low', signal })
      if (page.candles.length > 0) this.apply(series, page)
    } catch (error) {
      if (this.lifetime.aborted) log.debug(`[后台更新已取消] ${requestKey}（父级请求已中止）`)
      else reportFailure(series, error)
    } finally {
      clearTimeout(timer)
      memory.unprotect(requestKey)
    }
  }

  private apply(series: Series, page: CandlePage): void {
    const { symbol, timeframe } = series
    const old = this.caches.memory.get(series.requestKey)
    const stored = this.caches.storeFirstPage(series, page)
    if (!stored) return

    const isUpgrade = wasDegraded(old) && !page.meta.degraded
    if (isUpgrade) {
      eventBus.emit('datasource:warning', { message: '', key: seriesWarningKey(symbol, timeframe), resolved: true })
    }
    const hasGrownOlder = stored.candles[0]!.time < (old?.candles[0]?.time ?? 0)
    if (isUpgrade || hasGrownOlder || stored.replacedCached) {
      eventBus.emit('data:history-quality-upgraded', { symbol: symbolCodeKey(symbol), timeframe })
    }
    // Added to the bars that a chart shows, such a page would leave a hole or a cliff. The event makes it read anew.
    if (stored.replacedCached) return
    const news = stored.candles.slice(countBefore(stored.candles, old?.candles.at(-1)?.time ?? 0))
    if (news.length > 0) this.getListener()?.(series.cacheKey, timeframe, news)
  }
}

function wasDegraded(entry: KlineCacheEntry | undefined): boolean {
  return Boolean(entry?.historyMeta?.degraded || entry?.historyMeta?.stale)
}

function reportFailure({ requestKey, symbol }: Series, error: unknown): void {
  log.warn(`[后台更新失败] ${requestKey}:`, error)
  // The message of an abort is the platform's, and not in the user's language.
  const reason =
    error instanceof Error && !isAbortError(error) ? error.message : t('dataUi.pipeline.backgroundUpdateFailed')
  eventBus.emit('datasource:warning', { message: `${symbol.code}: ${reason}` })
}
