// Brings the quotes store up to date over HTTP, for instruments that the stream does not serve.
import { ingestQuotes, selectQuote, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import { streamFreshnessWindowMs } from '#market-data/quotes/streamFreshnessWindowMs.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isCnExchangeInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { pickQuoteForSecurity, type AggregatedQuotes } from './AggregatedQuote.ts'
import { fetchSecurityQuotes } from './fetchSecurityQuotes.ts'
import { toSecurity, type Security } from './Security.ts'
import { forEachInPool, isTimeoutOrAbort, readQuoteChunk, withTimeout } from './timedQuoteReads.ts'

export interface BatchProgress {
  batchIndex: number
  totalBatches: number
  settledBatches: number
  ingestedSoFar: number
  ok: boolean
  timedOut: boolean
}

interface RefreshOptions {
  batchSize?: number
  concurrency?: number
  batchTimeoutMs?: number | null
  onBatchSettled?: (progress: BatchProgress) => void
}

interface QuoteRefreshResult {
  attempted: number
  ingested: number
  totalBatches: number
  succeededBatches: number
  failedBatches: number
  /** Batches that timed out also count as failed. */
  timedOutBatches: number
  errors: unknown[]
}

const log = createLogger('QuoteBatchRefresh')

/** Reads all instruments at once, and in small batches when that fails. It never rejects: failures are in the result. */
export async function refreshQuotesInBatches(
  instruments: readonly StockInfo[],
  { batchSize = 20, concurrency = 2, batchTimeoutMs = 4000, onBatchSettled }: RefreshOptions = {},
): Promise<QuoteRefreshResult> {
  const result: QuoteRefreshResult = {
    attempted: instruments.length,
    ingested: 0,
    totalBatches: 0,
    succeededBatches: 0,
    failedBatches: 0,
    timedOutBatches: 0,
    errors: [],
  }
  if (instruments.length === 0) return result

  const settle = (batchIndex: number, ok: boolean, timedOut = false) => {
    result[ok ? 'succeededBatches' : 'failedBatches']++
    if (timedOut) result.timedOutBatches++
    const { totalBatches, succeededBatches, failedBatches, ingested: ingestedSoFar } = result
    const settledBatches = succeededBatches + failedBatches
    try {
      onBatchSettled?.({ batchIndex, totalBatches, settledBatches, ingestedSoFar, ok, timedOut })
    } catch (error) {
      log.debug('A progress callback failed', error)
    }
  }

  const bulk = await fetchAllQuotesOnce(instruments, batchTimeoutMs)
  if (bulk.ok) {
    result.totalBatches = 1
    result.ingested = bulk.ingested
    settle(0, true)
    return result
  }

  const batches = inChunks(instruments, Math.max(1, Math.floor(batchSize)))
  result.totalBatches = batches.length
  await forEachInPool(batches, Math.floor(concurrency), async (batch, index) => {
    try {
      const quotes = await fetchQuotesWithTimeout(batch, batchTimeoutMs)
      result.ingested += ingestHttpQuotes(batch, quotes)
      settle(index, true)
    } catch (error) {
      result.errors.push(error)
      settle(index, false, isTimeoutOrAbort(error))
    }
  })
  return result
}

/** Hands the instruments' quotes to the store in one update, and returns how many there were. */
export function ingestHttpQuotes(instruments: readonly StockInfo[], quotes: AggregatedQuotes): number {
  const incoming = instruments.flatMap((stock) => {
    const item = pickQuoteForSecurity(quotes, toSecurity(stock))
    const quote = item && toSnapshotQuote(stock, item, 'http')
    return quote && !isLeftToStream(stock, storedQuoteOf(stock, quote)) ? quote : []
  })
  ingestQuotes(incoming)
  return incoming.length
}

/** A quote that was read knows its identifier even when the row does not, and the row's symbol may be ambiguous. */
export function storedQuoteOf(stock: StockInfo, read: Quote): Quote | null {
  return selectQuote(read.instrumentId ? read : stock)
}

/** While the stream serves a mainland instrument, no HTTP quote comes between its ticks. */
export function isLeftToStream(stock: StockInfo, stored: Quote | null): boolean {
  if (stored?.transport !== 'stream') return false
  return Date.now() - stored.receivedAt < streamFreshnessWindowMs(stock) && isCnExchangeInstrument(toSecurity(stock))
}

async function fetchAllQuotesOnce(
  instruments: readonly StockInfo[],
  timeoutMs: number | null,
): Promise<{ ok: false } | { ok: true; ingested: number }> {
  try {
    const { quotes } = await withTimeout(timeoutMs, (signal) => fetchSecurityQuotes(securitiesOf(instruments), signal))
    return { ok: true, ingested: ingestHttpQuotes(instruments, quotes) }
  } catch (error) {
    log.debug('The bulk read failed', error)
    return { ok: false }
  }
}

async function fetchQuotesWithTimeout(
  instruments: readonly StockInfo[],
  timeoutMs: number | null,
): Promise<AggregatedQuotes> {
  return (await readQuoteChunk(securitiesOf(instruments), timeoutMs)).quotes
}

function securitiesOf(instruments: readonly StockInfo[]): Security[] {
  return instruments.map((stock) => toSecurity(stock))
}
