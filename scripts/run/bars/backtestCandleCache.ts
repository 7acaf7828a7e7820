// The closed bars that the studio, the optimiser and the scans have fetched, in one cache for the page.
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { seriesOf } from '#market-data/bars/Series.ts'
import { backtestMetaOf, type BacktestOptions } from '#market-data/facade/fetchBacktestCandles.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { assessSeriesQuality } from './assessSeriesQuality.ts'

const CACHE_LIFETIME_MS = 180_000
const MAX_CACHED_SERIES = 24

export interface BacktestFetch extends Omit<BacktestOptions, 'maxPages'> {
  symbol: StockInfo
  timeframe: string
  forceRefresh?: boolean
  signal?: AbortSignal
}

const cache = new LruMap<string, { candles: Candle[]; expiresAt: number }>(MAX_CACHED_SERIES)
const inFlight = new Map<string, Promise<Candle[]>>()

onStartFresh(() => {
  cache.clear()
  inFlight.clear()
})

/**
 * `backtestMetaOf` describes the returned list, which nobody may change. Callers with the same request share one fetch,
 * so an abort ends only the caller's own wait.
 */
export async function fetchBacktestCandlesCached(request: BacktestFetch): Promise<Candle[]> {
  throwIfAborted(request.signal)
  const key = keyOf(request)
  return cachedBacktestCandles(request) ?? unlessAborted(inFlight.get(key) ?? startFetch(key, request), request.signal)
}

export function cachedBacktestCandles(request: BacktestFetch): Candle[] | undefined {
  const entry = request.forceRefresh ? undefined : cache.get(keyOf(request))
  return entry && Date.now() < entry.expiresAt ? entry.candles : undefined
}

function startFetch(key: string, request: BacktestFetch): Promise<Candle[]> {
  const { symbol, timeframe, signal: _, ...options } = request
  const expiresAt = expiryOf(request)
  const flight = getKlineService()
    // The bar service's own cache would also keep the series that `mayBeKept` refuses.
    .getCandlesForBacktest(symbol, normalizeTimeframe(timeframe), undefined, {
      ...options,
      forceRefresh: true,
    })
    .then((candles) => {
      if (mayBeKept(candles)) cache.set(key, { candles, expiresAt })
      else cache.delete(key)
      return candles
    })
    .finally(() => inFlight.delete(key))
  inFlight.set(key, flight)
  return flight
}

/**
 * Returns the time at which a cached series is out of date: at the latest when the bar that is forming now closes, since
 * the series lacks that bar.
 */
function expiryOf({ symbol, timeframe }: BacktestFetch): number {
  const now = Date.now()
  const closeTime = barCloseTime(symbol, normalizeTimeframe(timeframe), now)
  return Math.min(now + CACHE_LIFETIME_MS, closeTime > now ? closeTime : Infinity)
}

/** The service may still revise the bars of today's session, and may repair a faulty series at any moment. */
function mayBeKept(candles: readonly Candle[]): boolean {
  const meta = backtestMetaOf(candles)
  return candles.length > 0 && !meta?.includesSessionData && !assessSeriesQuality(meta).warning
}

/** The series' own key holds the adjustment and the trading hours, so that bars of different scales never mix. */
function keyOf(request: BacktestFetch): string {
  const { symbol, timeframe, countBack, fullHistory, targetStartTime } = request
  const { requestKey } = seriesOf(symbol, timeframe, request)
  return [symbol.instrumentId, requestKey, countBack, !!fullHistory, targetStartTime].join('|')
}
