// One read of the bars before a time: from the memory, else from the database, else from the network.
import { t } from '#app/i18n/i18n.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import { isSparse } from '#market-data/bars/options.ts'
import type { RequestPriority } from '#market-data/bars/RequestThrottler.ts'
import type { Series } from '#market-data/bars/Series.ts'
import { fetchEarlierCandlePage, type EarlierPageResult } from '#market-data/facade/candleReads.ts'
import { MarketDataError, marketDataErrorMessage } from '#market-data/facade/MarketDataError.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { PipelineParts } from './FirstPageRead.ts'
import { isOffline } from '#services/http/reachability.ts'
import { readWithRetries } from './readWithRetries.ts'

const MAX_RECORD_AGE_MS = 5 * MINUTE_MS
/** How many pages may be read in search of the first one that has bars. */
const MAX_PAGES = { standard: 2, custom: 3 }

export interface EarlierCandlesResult {
  candles: Candle[]
  /** "boundary" means that no older bars can be had. */
  status: 'ok' | 'boundary' | 'error' | 'aborted'
  /** A message for the user, or "aborted". */
  reason?: string
  /** The next older page holds the bars before this time. */
  nextTime?: number
  /** The service was still preparing the series at the last attempt. */
  retryExhausted?: boolean
}

export type EarlierProgress = { phase: 'loading' } | { phase: 'retrying'; attempt: number; delayMs: number }

export interface EarlierRead {
  series: Series
  beforeMs: number
  countBack: number
  signal: AbortSignal
  priority: RequestPriority
  onProgress?: ((progress: EarlierProgress) => void) | undefined
}

const log = createLogger('KlineService')

/** Rejects only for an abort. */
export async function fetchEarlier(parts: PipelineParts, read: EarlierRead): Promise<EarlierCandlesResult> {
  const { series } = read
  read.onProgress?.({ phase: 'loading' })
  const inMemory = selectBefore(parts.caches.memory.getCandles(series.requestKey), read)
  if (!isSparse(series.period, inMemory.length)) return served(inMemory)

  const stored = selectBefore(await parts.caches.readStored(series, MAX_RECORD_AGE_MS), read)
  if (!isSparse(series.period, stored.length)) return mergeAndServe(parts, read, stored)
  if (isOffline()) return failed(t('dataUi.pipeline.offlineNoEarlier'))

  const result = await readFromNetwork(parts, read).catch((error: unknown) => failureOf(series, error))
  if (result.status !== 'error' || stored.length === 0) return result
  log.info(`[Tier2 IndexedDB 降级] ${series.name}: 从缓存中恢复 ${stored.length} 条更早数据`)
  return mergeAndServe(parts, read, stored)
}

async function readFromNetwork(parts: PipelineParts, read: EarlierRead): Promise<EarlierCandlesResult> {
  const { series } = read
  const maxPages = MAX_PAGES[splitCustomTimeframe(series.period) ? 'custom' : 'standard']
  let { beforeMs } = read
  for (let pageNumber = 1; pageNumber <= maxPages; pageNumber++) {
    const startedAt = Date.now()
    const page = await readEarlierPage(parts, { ...read, beforeMs })
    log.debug('[历史分页观测]', series.name, {
      pageLatencyMs: Date.now() - startedAt,
      bars: page.bars.length,
      pageNumber,
    })
    // A degraded page may lack bars or be unadjusted. It is shown, but must not become a part of the cached series.
    if (page.bars.length > 0) return page.degraded ? served(page.bars) : mergeAndServe(parts, read, page.bars)
    if (page.degraded) return failed(t('dataUi.pipeline.degradedRetryable'))
    if (!page.hasMore) return { candles: [], status: 'boundary', reason: t('dataUi.pipeline.noEarlierData') }
    if (!page.nextTime || page.nextTime >= beforeMs) break
    beforeMs = page.nextTime
  }
  return failed(t('dataUi.pipeline.earlierNotFound'))
}

function readEarlierPage({ throttler }: PipelineParts, read: EarlierRead): Promise<EarlierPageResult> {
  const { series, beforeMs, countBack, priority, signal } = read
  const { symbol, timeframe, dimensions } = series
  const readOnce = (attemptSignal: AbortSignal) =>
    fetchEarlierCandlePage(symbol, timeframe, beforeMs, attemptSignal, { ...dimensions, countBack })
  const onWait = (attempt: number, delayMs: number) => {
    log.info(`[分页回补等待] ${series.name}: 第 ${attempt} 次等待 ${delayMs}ms`)
    read.onProgress?.({ phase: 'retrying', attempt, delayMs })
  }
  return throttler.enqueue(() => readWithRetries(series, readOnce, { signal, onWait }), { priority, signal })
}

/** A series that ends before the time has nothing to offer: bars may be missing between its end and that time. */
function selectBefore(candles: Candle[] | null, { beforeMs, countBack }: EarlierRead): Candle[] {
  if (!candles) return []
  const end = countBefore(candles, beforeMs)
  return end < candles.length ? candles.slice(Math.max(0, end - countBack), end) : []
}

function mergeAndServe(
  { caches }: PipelineParts,
  { series, beforeMs }: EarlierRead,
  bars: Candle[],
): EarlierCandlesResult {
  caches.mergeIntoMemoryCache(series, bars, beforeMs)
  log.debug(`[分页加载] ${series.name}: 新增 ${bars.length} 条更早数据`)
  return served(bars)
}

function failureOf({ requestKey, timeframe, symbol }: Series, error: unknown): EarlierCandlesResult {
  if (isAbortError(error)) throw error
  log.warn(`[分页加载] ${requestKey} 失败:`, error)
  if (!(error instanceof MarketDataError)) return failed(t('dataUi.pipeline.degradedRetryable'))
  const result = failed(marketDataErrorMessage(error.code, timeframe, symbol))
  return error.code === 'KLINE_WARMING' ? { ...result, retryExhausted: true } : result
}

function served(candles: Candle[]): EarlierCandlesResult {
  return { candles, status: 'ok', nextTime: candles[0]!.time }
}

function failed(reason: string): EarlierCandlesResult {
  return { candles: [], status: 'error', reason }
}
