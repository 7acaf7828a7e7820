import { CandleFactStore, countBefore, normalizeCandleSeries } from '#market-data/bars/candleFacts.ts'
import { isSparse, MAX_CANDLES_PER_ENTRY } from '#market-data/bars/options.ts'
import type { Series } from '#market-data/bars/Series.ts'
import type { CandlePage } from '#market-data/facade/candleReads.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { DataCacheManager } from './DataCacheManager.ts'
import type { KlineIndexedDbCache } from './KlineIndexedDbCache.ts'

const PRICE_FIELDS = ['open', 'high', 'low', 'close'] as const

/** A page as it was stored: together with the cached bars, or in their place. */
interface StoredPage {
  candles: Candle[]
  /** The page did not continue the cached series, which is gone. */
  replacedCached: boolean
}

const log = createLogger('KlineService')

/**
 * Writes series into the memory cache and the database. Every write goes through here, because one rule must hold for
 * all of them: a cached series has no hole, and all of its prices are on one scale.
 */
export class SeriesCaches {
  constructor(
    readonly memory: DataCacheManager,
    readonly database: KlineIndexedDbCache,
  ) {}

  /** Returns the database's copy as a clean series, or null when it has no bars that are young enough. */
  async readStored(series: Series, maxAgeMs: number): Promise<Candle[] | null> {
    const stored = await this.database.getKline(series.cacheKey, series.period, maxAgeMs, series.dimensions)
    if (!stored) return null
    const candles = normalizeCandleSeries(stored, { symbol: series.symbol.code, timeframe: series.period })
    if (candles !== stored) this.persist(series, candles)
    return candles.length > 0 ? candles : null
  }

  /**
   * Stores the newest bars of a series, and keeps the cached bars that continue them. `known` is a local copy that
   * counts as cached when the memory has none. Returns null for a page that is not fit to be the series.
   */
  storeFirstPage(series: Series, page: CandlePage, known: Candle[] | null = null): StoredPage | null {
    if (page.meta.adjustDegraded) {
      log.warn(`[复权降级] ${series.name} adjust_degraded，跳过 qfq 缓存，写入 none 槽`)
      this.persist({ ...series, dimensions: { ...series.dimensions, adjust: 'none' } }, page.candles)
      return null
    }
    const old = this.memory.get(series.requestKey)
    const cached = old?.candles ?? known ?? []
    const joined = joinWithCached(cached, page)
    const candles = newest(joined ?? page.candles)
    if (isSparse(series.period, candles.length)) {
      log.info(`[网络数据稀疏丢弃] ${series.name} count=${candles.length}，不写入内存缓存`)
      return null
    }
    const now = Date.now()
    this.memory.set(series.requestKey, {
      candles,
      historyMeta: { ...page.meta },
      isWholeHistory: page.hasMore === false,
      timestamp: now,
      source: 'network',
      accessCount: old?.accessCount ?? 1,
      lastAccessTime: old?.lastAccessTime ?? now,
    })
    this.persist(series, candles)
    return { candles, replacedCached: cached.length > 0 && !joined }
  }

  /** Stores the last few bars of a series where they continue the cached ones. They are too few to take their place. */
  storeTail(series: Series, page: CandlePage): StoredPage | null {
    const cached = this.memory.get(series.requestKey)?.candles ?? []
    return !page.meta.adjustDegraded && joinWithCached(cached, page) ? this.storeFirstPage(series, page) : null
  }

  /** Puts the bars of an earlier page, which was asked for before `beforeMs`, in front of the series in memory. */
  mergeIntoMemoryCache(series: Series, bars: Candle[], beforeMs: number): void {
    const entry = this.memory.get(series.requestKey)
    const firstMs = entry?.candles[0]?.time
    if (!entry || firstMs === undefined) return
    if (beforeMs < firstMs) return log.debug(`[翻页不入缓存] ${series.name}: 游标早于缓存首根，跳过合并，避免缓存断档`)
    const older = bars.slice(0, countBefore(bars, firstMs))
    if (older.length === 0) return
    // The timestamp stays: older bars make the newest ones no fresher.
    this.memory.set(series.requestKey, {
      ...entry,
      candles: newest(older.concat(entry.candles)),
      lastAccessTime: Date.now(),
    })
  }

  persist({ cacheKey, period, dimensions }: Series, candles: Candle[]): void {
    this.database
      .setKline(cacheKey, period, candles, dimensions)
      .catch((error: unknown) => log.warn('[IndexedDB 写入失败]:', error))
  }

  discard({ requestKey, cacheKey, period, dimensions }: Series): void {
    this.memory.delete(requestKey)
    void this.database.deleteKline(cacheKey, period, dimensions)
  }
}

/**
 * Returns the page together with the cached bars that belong to it, or null when the two are not one series: after a
 * long pause they don't overlap, and after a dividend their adjusted prices differ.
 */
function joinWithCached(cached: Candle[], { candles: fresh, meta, hasMore }: CandlePage): Candle[] | null {
  const first = fresh[0]
  if (!first || !agreeOnOldestSharedBar(cached, fresh)) return null
  // A page that the service itself doubts may lack bars or lag behind, so it only adds to what is cached.
  if (meta.degraded) return new CandleFactStore(cached).upsert(fresh).materialize()
  const older = hasMore === false ? [] : cached.slice(0, countBefore(cached, first.time))
  return older.length > 0 ? older.concat(fresh) : fresh
}

function agreeOnOldestSharedBar(cached: Candle[], fresh: Candle[]): boolean {
  for (let i = countBefore(cached, fresh[0]!.time); i < cached.length; i++) {
    const ours = cached[i]!
    const theirs = fresh[countBefore(fresh, ours.time)]
    if (theirs?.time !== ours.time || ours._factState === 'forming' || theirs._factState === 'forming') continue
    return PRICE_FIELDS.every((field) => ours[field] === theirs[field])
  }
  return false
}

function newest(candles: Candle[]): Candle[] {
  return candles.length > MAX_CANDLES_PER_ENTRY ? candles.slice(-MAX_CANDLES_PER_ENTRY) : candles
}
