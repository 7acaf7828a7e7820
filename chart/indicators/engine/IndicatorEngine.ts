import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { createBarColumns, emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { buildCacheKey, cacheScope, isFresh, type CachedResult } from './cacheKey.ts'
import { computeCandleSignature } from './computeCandleSignature.ts'
import { IndicatorCache } from './IndicatorCache.ts'
import { normalizeIndicatorParams } from './normalizeIndicatorParams.ts'

type ValueSeries = ArrayLike<number | null | undefined>

/** Consecutive finite values, as bars of one price and no volume whose times are their indexes in the series. */
export interface Run {
  start: number
  bars: BarColumns
}

const MAX_CACHE_SIZE = 100

/** A handler receives parameters that are already normalised. */
type IndicatorHandler = (bars: BarColumns, params: IndicatorParams) => IndicatorResult

/** What the engine needs of the worker pool, which lies above it. */
interface PoolCache {
  clearCache(): void
}

const log = createLogger('IndicatorEngine')

let registeredPool: PoolCache | undefined

/**
 * The one way into the calculators: it brings the parameters within their limits, computes on the calling thread and
 * remembers the result. Results are shared between the caches and all callers, so nobody may change one.
 */
export class IndicatorEngine {
  private readonly cache = new LruMap<string, CachedResult>(MAX_CACHE_SIZE)
  private readonly handlers = new Map<string, IndicatorHandler>()

  constructor(private readonly sharedCache = IndicatorCache.getInstance()) {}

  /** `cacheKey` is normally the instrument code. A `signature` must be that of these very bars. */
  calculate(
    type: string,
    bars: BarColumns,
    params: IndicatorParams,
    cacheKey?: string,
    signature = computeCandleSignature(bars),
  ): IndicatorResult {
    const normalized = normalizeIndicatorParams(type, params)
    const scope = cacheScope(bars, cacheKey)
    const key = buildCacheKey(type, normalized, scope)
    const cached = this.cache.get(key)
    if (cached && isFresh(cached, bars, signature)) return cached.result

    const result = this._calculateUncached(type, bars, normalized)
    this.cache.set(key, { candleCount: bars.length, signature, result })
    this.sharedCache.set(type, normalized, bars, result, scope, signature)
    return result
  }

  /** An indicator of a plain series, such as another indicator's line. Every gap restarts the warm-up. */
  calculateOnValues(values: ValueSeries, type: string, params: IndicatorParams = {}, source = 'src'): IndicatorResult {
    const output: Record<string, Column> = {}
    const collect = (bars: BarColumns, start: number, cacheKey: string) => {
      for (const [name, series] of Object.entries(this.calculate(type, bars, params, cacheKey).values)) {
        const column = (output[name] ??= emptyColumn(values.length))
        if (bars.length > 0) column.set(series.subarray(0, values.length - start), start)
      }
    }

    const runs = splitIntoRuns(values)
    for (const { start, bars } of runs) collect(bars, start, `${source}:segment:${start}`)
    if (runs.length === 0) collect(createBarColumns(0), 0, `${source}:empty`)
    return { type: `${source}_${type}`, values: output }
  }

  /** Takes precedence over a built-in calculator, on this thread only. Cached results stay until they are cleared. */
  register(type: string, handler: IndicatorHandler): void {
    this.handlers.set(type, handler)
  }

  unregister(type: string): void {
    this.handlers.delete(type)
  }

  /** Forgets the results whose key contains `match`, or all. The pool always forgets all of its own. */
  clearCache(match = ''): void {
    this.cache.deleteWhere((key) => key.includes(match))
    this.sharedCache.invalidateByMatch(match)
    this._clearWorkerPoolCache()
  }

  /** Forgets all results and all registered handlers. */
  reset(): void {
    this.handlers.clear()
    this.clearCache()
  }

  private _calculateUncached(type: string, bars: BarColumns, params: IndicatorParams): IndicatorResult {
    const calculator = this.handlers.get(type) ?? indicatorCalculators.get(type)
    if (calculator) return calculator(bars, params)
    log.warn('Unknown indicator type, returning empty result', { type })
    return { type, values: {} }
  }

  private _clearWorkerPoolCache(): void {
    try {
      registeredPool?.clearCache()
    } catch (error) {
      log.warn('Worker pool clearCache failed', messageOf(error))
    }
  }
}

/** The engine of this thread. */
export const indicatorEngine = new IndicatorEngine()
onStartFresh(() => indicatorEngine.reset())

export function registerIndicatorWorkerPool(pool: PoolCache): void {
  registeredPool = pool
}

export function getRegisteredIndicatorWorkerPool(): PoolCache | undefined {
  return registeredPool
}

function splitIntoRuns(values: ValueSeries): Run[] {
  const runs: Run[] = []
  let start = 0
  for (let end = 0; end <= values.length; end++) {
    if (Number.isFinite(values[end])) continue
    if (end > start) runs.push({ start, bars: toFlatBars(values, start, end - start) })
    start = end + 1
  }
  return runs
}

function toFlatBars(values: ValueSeries, start: number, length: number): BarColumns {
  const time = new Float64Array(length)
  const price = new Float64Array(length)
  for (let i = 0; i < length; i++) {
    time[i] = start + i
    price[i] = values[start + i]!
  }
  return { length, time, open: price, high: price, low: price, close: price, volume: new Float64Array(length) }
}
