/*
 * Keeps bar series by key in one map, which readers, writers and eviction share. Writers store
 * whole entries with set, and getCandles updates the access count and time inside the stored
 * entry; a full cache later ranks its entries by those two numbers. One sweep goes by the age of
 * the bars, the other by the time since the last read. Both pass over protected keys, so a refresh
 * has to call protect before it starts and unprotect when it ends.
 */
import type { CandleQualityMeta } from '#market-data/facade/candleQuality.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'

const INACTIVE_TTL_MS = 30 * MINUTE_MS
/**
 * A series can outlive its limit by one sweep, because the limit itself is not yet over it: one
 * last read when the timers started goes at 35 minutes, not at 30.
 */
const INACTIVE_SWEEP_INTERVAL_MS = 5 * MINUTE_MS
const STALE_THRESHOLD_MS = DAY_MS
const STALE_SWEEP_INTERVAL_MS = HOUR_MS

const DEFAULT_SIZE = 300
const SIZES_BY_MEMORY = [
  { upToGigabytes: 2, size: 200 },
  { upToGigabytes: 4, size: 300 },
  { upToGigabytes: 8, size: 500 },
  { upToGigabytes: Infinity, size: 1000 },
]
const EVICTED_SHARE = 0.2
const USE_WEIGHT = 0.6
const RECENCY_WEIGHT = 0.4
const HOTTEST_ENTRY_COUNT = 10

export interface KlineCacheEntry {
  /** Always a clean series, which is handed to readers as it is. Nobody may change it. */
  candles: Candle[]
  /** Absent for the series of a backtest. */
  historyMeta?: CandleQualityMeta
  /** The series begins with the instrument's first bar. */
  isWholeHistory?: boolean
  /** When the bars were fetched or last merged. */
  timestamp: number
  source: 'network' | 'indexeddb'
  accessCount: number
  lastAccessTime: number
}

export interface KlineFreshnessStatus {
  state: 'empty' | 'refreshing' | 'fresh' | 'stale'
  source: KlineCacheEntry['source'] | 'none'
  ageMs: number | null
  ttlMs: number
  updatedAt: number | null
}

const NO_STATS = { hits: 0, misses: 0, staleHits: 0, backgroundUpdates: 0, deduplicatedRequests: 0, totalRequests: 0 }

const log = createLogger('DataCacheManager')

/**
 * The bar series that the page holds in memory. Timers remove those that are old or no longer read, and a full cache
 * drops the least useful fifth. A protected entry, which a refresh is rewriting, is never removed by either.
 */
export class DataCacheManager extends Owner {
  private readonly cache = new Map<string, KlineCacheEntry>()
  private readonly protectedKeys = new Set<string>()
  private stats = { ...NO_STATS }

  constructor(private readonly maxSize = sizeForDevice()) {
    super()
    const timers = [
      setInterval(() => this.evictStaleEntries(), STALE_SWEEP_INTERVAL_MS),
      setInterval(() => this.evictInactiveEntries(), INACTIVE_SWEEP_INTERVAL_MS),
    ]
    // Without this the intervals would go on running after disposal and keep the whole cache in
    // memory.
    this.own(() => timers.forEach(clearInterval))
  }

  get size(): number {
    return this.cache.size
  }

  /** Does not count as an access. */
  get(key: string): KlineCacheEntry | undefined {
    return this.cache.get(key)
  }

  /** Returns the entry's bars and counts an access, or returns null when it has none. */
  getCandles(key: string): Candle[] | null {
    const entry = this.cache.get(key)
    if (!entry?.candles.length) return null
    entry.accessCount++
    entry.lastAccessTime = Date.now()
    return entry.candles
  }

  /** A new series first makes room for itself. */
  set(key: string, entry: KlineCacheEntry): void {
    if (!this.cache.has(key)) this.evictIfNeeded()
    this.cache.set(key, entry)
  }

  delete(key: string): void {
    this.cache.delete(key)
  }

  protect(key: string): void {
    // Protection is a mark, not a count: one unprotect ends it, however often protect was called.
    // The key need not be cached yet, and delete ignores the mark.
    this.protectedKeys.add(key)
  }

  unprotect(key: string): void {
    this.protectedKeys.delete(key)
  }

  /**
   * Arrow fields, so that they work as bare callbacks too. Each looks up the stats when it is
   * called, and so goes on counting after resetStats has replaced the object.
   */
  readonly recordHit = () => this.stats.hits++
  readonly recordMiss = () => this.stats.misses++
  readonly recordStaleHit = () => this.stats.staleHits++
  readonly recordBackgroundUpdate = () => this.stats.backgroundUpdates++
  readonly recordDedup = () => this.stats.deduplicatedRequests++
  readonly recordRequest = () => this.stats.totalRequests++

  getStats() {
    const { hits, staleHits, misses } = this.stats
    const total = hits + staleHits + misses
    // A stale hit counts as a hit: 6 hits, 2 stale hits and 2 misses give 80.0%. The total of
    // requests plays no part.
    return { ...this.stats, hitRate: total === 0 ? '0%' : `${(((hits + staleHits) / total) * 100).toFixed(1)}%` }
  }

  resetStats(): void {
    this.stats = { ...NO_STATS }
  }

  getCacheDiagnostics() {
    const now = Date.now()
    const rows = [...this.cache].map(([key, { accessCount, timestamp }]) => ({
      key,
      accessCount,
      ageMs: now - timestamp,
    }))
    return {
      totalEntries: rows.length,
      totalCandleCount: [...this.cache.values()].reduce((total, { candles }) => total + candles.length, 0),
      oldestEntryAge: Math.max(0, ...rows.map(({ ageMs }) => ageMs)),
      hottestEntries: rows.sort((a, b) => b.accessCount - a.accessCount).slice(0, HOTTEST_ENTRY_COUNT),
      stats: { ...this.stats },
    }
  }

  getFreshnessStatus(
    key: string,
    { ttlMs, isRefreshing }: { ttlMs: number; isRefreshing: boolean },
  ): KlineFreshnessStatus {
    const entry = this.cache.get(key)
    if (!entry?.candles.length) return { state: 'empty', source: 'none', ageMs: null, ttlMs, updatedAt: null }
    // The age stays at zero when the clock has been set back since the bars were stored.
    const ageMs = Math.max(0, Date.now() - entry.timestamp)
    // A running refresh outranks the age, and an age equal to the limit is already stale.
    const state = isRefreshing ? 'refreshing' : ageMs < ttlMs ? 'fresh' : 'stale'
    return { state, source: entry.source, ageMs, ttlMs, updatedAt: entry.timestamp }
  }

  private evictIfNeeded(): void {
    if (this.cache.size < this.maxSize) return
    const now = Date.now()
    const candidates = this.unprotectedEntries()
    // The least value of 1 keeps both divisors above zero, when no candidate was ever read or all
    // were read this very millisecond.
    const mostAccesses = Math.max(1, ...candidates.map(([, entry]) => entry.accessCount))
    const longestRestMs = Math.max(1, ...candidates.map(([, entry]) => now - entry.lastAccessTime))
    // The lowest score goes first. An entry read just now with half the top count scores 0.3 + 0.4
    // = 0.7, while one with the top count that has rested longest scores 0.6.
    const scoreOf = ({ accessCount, lastAccessTime }: KlineCacheEntry) =>
      (USE_WEIGHT * accessCount) / mostAccesses + RECENCY_WEIGHT * (1 - (now - lastAccessTime) / longestRestMs)
    // At least one entry goes, since a fifth of four would round down to none. When every entry is
    // protected there are no candidates, and the cache grows past its size.
    const evicted = candidates
      .sort(([, a], [, b]) => scoreOf(a) - scoreOf(b))
      .slice(0, Math.max(1, Math.floor(candidates.length * EVICTED_SHARE)))
    for (const [key] of evicted) this.cache.delete(key)
    log.info(`[缓存淘汰] 综合评分清理 ${evicted.length} 条，剩余 ${this.cache.size} 条`)
  }

  private evictStaleEntries(): void {
    const count = this.evictWhere(({ timestamp }) => Date.now() - timestamp > STALE_THRESHOLD_MS)
    if (count > 0) log.info(`[全局过期清理] 删除 ${count} 条超过 24 小时的陈旧缓存`)
  }

  private evictInactiveEntries(): void {
    const count = this.evictWhere(({ lastAccessTime }) => Date.now() - lastAccessTime > INACTIVE_TTL_MS)
    if (count > 0) log.debug(`[缓存清理] 卸载 ${count} 个非活跃 symbol 缓存`)
  }

  private evictWhere(isDue: (entry: KlineCacheEntry) => boolean): number {
    const due = this.unprotectedEntries().filter(([, entry]) => isDue(entry))
    for (const [key] of due) this.cache.delete(key)
    return due.length
  }

  private unprotectedEntries(): [string, KlineCacheEntry][] {
    // The result is a copy, so callers can sort it, and delete from the map while they go through
    // it.
    return [...this.cache].filter(([key]) => !this.protectedKeys.has(key))
  }
}

function sizeForDevice(): number {
  // Where the browser does not report its memory, NaN fails every comparison, even the one with
  // Infinity, and the default size applies. A reported 8 gives 500, and 16 gives 1000.
  const gigabytes = (globalThis.navigator as { deviceMemory?: number } | undefined)?.deviceMemory ?? NaN
  return SIZES_BY_MEMORY.find(({ upToGigabytes }) => gigabytes <= upToGigabytes)?.size ?? DEFAULT_SIZE
}
