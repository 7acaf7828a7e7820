/*
 * Stores computed indicator results and hands them out as long as they fit the bars that the
 * caller passes. `set` and `get` build the same key from type, parameters and scope; the readers
 * for single indicators go through `get` or `findFresh` and pick out the series they need.
 * Freshness is tested on reading, not on storing, and hits and misses are counted along the way.
 */
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { buildCacheKey, cacheScope, isFresh, paramsText, type CachedResult } from './cacheKey.ts'
import { computeCandleSignature } from './computeCandleSignature.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/**
 * Counts results, not bytes: an entry for 100,000 bars takes one place, like an entry for 100.
 */
const CAPACITY = 200

/**
 * Scope, type and parameters are kept beside the key, so that a search can compare them without
 * taking the key apart.
 */
interface Entry extends CachedResult {
  scope: string
  type: string
  params: IndicatorParams
}

/** The bars that a result is wanted for. Without a cache key, a result of any scope will do. */
type BarsQuery = [bars: BarColumns, cacheKey?: string, signature?: string]

/**
 * Holds the results that this thread's engine has computed, by type, parameters and instrument. A result is valid while
 * the signature of its bars is unchanged. Other code can read a chart's lines from here without computing them again.
 */
export class IndicatorCache {
  private static instance: IndicatorCache | undefined

  private readonly entries = new LruMap<string, Entry>(CAPACITY)
  private hits = 0
  private misses = 0

  /**
   * Created on first use and shared from then on. The constructor stays open, so separate caches
   * are possible too.
   */
  static getInstance(): IndicatorCache {
    return (IndicatorCache.instance ??= new IndicatorCache())
  }

  set(
    type: string,
    params: IndicatorParams,
    bars: BarColumns,
    result: IndicatorResult,
    cacheKey?: string,
    signature = computeCandleSignature(bars),
  ): void {
    const scope = cacheScope(bars, cacheKey)
    const entry = { scope, type, params, candleCount: bars.length, signature, result }
    this.entries.set(buildCacheKey(type, params, scope), entry)
  }

  get(
    type: string,
    params: IndicatorParams,
    bars: BarColumns,
    cacheKey?: string,
    signature = computeCandleSignature(bars),
  ): IndicatorResult | undefined {
    const key = buildCacheKey(type, params, cacheScope(bars, cacheKey))
    let entry = this.entries.get(key)
    // Without a cache key, the result may lie under another scope, so the entries are searched for
    // the same type and parameters.
    if (!entry && !cacheKey) {
      const wanted = paramsText(params)
      entry = this.findFresh(type, bars, signature, (other) => paramsText(other.params) === wanted)
    }
    // An entry found by its key may still be stale, since the signature is no part of the key.
    if (entry && isFresh(entry, bars, signature)) return this.countHit(entry)

    // Frees the place of a stale entry; after a lookup that found nothing there is nothing to
    // remove.
    this.entries.delete(key)
    this.misses++
    return undefined
  }

  /**
   * The lookup counts as a hit even if the result lacks the series, in which case undefined comes
   * back.
   */
  getValues(
    type: string,
    params: IndicatorParams,
    bars: BarColumns,
    seriesName: string,
    cacheKey?: string,
    signature?: string,
  ): Column | undefined {
    const values = this.get(type, params, bars, cacheKey, signature)?.values
    // Tests for an own property, so that a name such as "constructor" does not return something
    // inherited.
    return values && Object.hasOwn(values, seriesName) ? values[seriesName] : undefined
  }

  /** Any line of an MA with this period serves as well as an SMA of its own. */
  getSMA(period: number, ...[bars, cacheKey, signature = computeCandleSignature(bars)]: BarsQuery) {
    // Period 20 looks for a series `ma20`. The signature is settled in the parameter list, so it
    // is computed at most once for both searches.
    const name = `ma${period}`
    const entry = this.findFresh('MA', bars, signature, ({ result }) => name in result.values)
    if (entry) return this.countHit(entry).values[name]
    return this.getValues('SMA', { period }, bars, 'sma', cacheKey, signature)
  }

  getRSI(period: number, ...[bars, cacheKey, signature]: BarsQuery) {
    return this.getValues('RSI', { period }, bars, 'rsi', cacheKey, signature)
  }

  getATR(period: number, ...[bars, cacheKey, signature]: BarsQuery) {
    return this.getValues('ATR', { period }, bars, 'atr', cacheKey, signature)
  }

  /** The histogram has whatever scale the cached MACD was computed with. */
  getMACD(
    fast: number,
    slow: number,
    signal: number,
    ...[bars, cacheKey, signature = computeCandleSignature(bars)]: BarsQuery
  ) {
    const isWanted = ({ scope, params }: Entry) =>
      (!cacheKey || scope === cacheKey) && params.fast === fast && params.slow === slow && params.signal === signal
    // The parameters of a matching entry, its histogram scale included, are needed to rebuild its
    // key. This search counts nothing; the `get` below records the one hit or miss.
    const params = this.findFresh('MACD', bars, signature, isWanted)?.params ?? { fast, slow, signal }
    return pickSeries(this.get('MACD', params, bars, cacheKey, signature), ['dif', 'dea', 'histogram'])
  }

  getBOLL(period: number, stdDev: number, ...query: BarsQuery) {
    return pickSeries(this.get('BOLL', { period, stdDev }, ...query), ['upper', 'middle', 'lower'])
  }

  getKDJ(period: number, kPeriod: number, dPeriod: number, ...query: BarsQuery) {
    return pickSeries(this.get('KDJ', { period, kPeriod, dPeriod }, ...query), ['k', 'd', 'j'])
  }

  /**
   * Leaves the counts of hits and misses as they are, unlike `clear`.
   */
  invalidateAll(): void {
    this.entries.clear()
  }

  /** Drops the entries whose key contains the text anywhere. */
  invalidateByMatch(text: string): void {
    this.entries.deleteWhere((key) => key.includes(text))
  }

  /** Empties the cache and resets its statistics. */
  clear(): void {
    this.invalidateAll()
    this.hits = 0
    this.misses = 0
  }

  getStats(): { size: number; hits: number; misses: number; hitRate: string } {
    const { hits, misses } = this
    // Before the first lookup the division would be 0 / 0 and print "NaN%". Two hits and one miss
    // give "66.7%".
    const hitRate = hits + misses === 0 ? '0%' : `${((hits / (hits + misses)) * 100).toFixed(1)}%`
    return { size: this.entries.size, hits, misses, hitRate }
  }

  /**
   * Returns an entry whose type and signature fit and that passes `matches`, or undefined. Nothing
   * is counted here, so a caller that hands out the result directly must call `countHit`.
   */
  private findFresh(type: string, bars: BarColumns, signature: string, matches: (entry: Entry) => boolean) {
    const key = this.entries.findKey(
      (entry) => entry.type === type && isFresh(entry, bars, signature) && matches(entry),
    )
    return key === undefined ? undefined : this.entries.get(key)
  }

  private countHit(entry: Entry): IndicatorResult {
    this.hits++
    return entry.result
  }
}

function pickSeries<Name extends string>(result: IndicatorResult | undefined, names: Name[]) {
  if (!result) return undefined
  // A series that the result lacks becomes an empty column, so a requested name is present but may
  // have length 0.
  const picked = names.map((name) => [name, result.values[name] ?? new Float64Array(0)])
  return Object.fromEntries(picked) as Record<Name, Column>
}
