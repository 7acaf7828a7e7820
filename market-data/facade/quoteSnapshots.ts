// The latest prices of a list of instruments, for screens that do not follow the stream. The whole list is asked for
// at once; when that fails it is read in chunks, so that one slow request does not cost every price.
import { pickQuoteForSecurity, type AggregatedQuote } from '#market-data/quotes/reads/AggregatedQuote.ts'
import {
  fetchSecurityQuotes,
  fetchWatchlistQuotesWithFallback,
  type AggregatedQuotesResult,
  type DeniedInstrument,
} from '#market-data/quotes/reads/fetchSecurityQuotes.ts'
import { isHttpQuotable, quoteKeyForSecurity, toSecurity, type Security } from '#market-data/quotes/reads/Security.ts'
import { QUOTE_LIFETIME_MS } from '#market-data/quotes/reads/sharedQuoteBatches.ts'
import { forEachInPool, readQuoteChunk, withTimeout } from '#market-data/quotes/reads/timedQuoteReads.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { readCached } from './marketSnapshotCache.ts'

const READ_TIMEOUT_MS = 5000
const CHUNK_SIZE = 100
const POOL_SIZE = 3
export const QUOTES_KEY_PREFIX = 'quotes:'
/** It is over by the next poll, 15 s after the failed one. */
export const QUOTE_FAILURE_COOLDOWN_MS = 10_000

export type FacadeQuote = Omit<AggregatedQuote, 'state' | 'reason' | 'retryAfterMs'>

/** The quotes, by `quoteMapKey`. */
type QuotesMap = Record<string, FacadeQuote>

export interface QuoteSnapshotResult {
  /** Also by qualified code, where only one instrument of the list has it. */
  quotes: QuotesMap
  /** The qualified codes that the service answered without a quote. */
  missingSymbols: string[]
  /** The qualified codes whose request failed. */
  failedSymbols: string[]
  permissionDenied: DeniedInstrument[]
}

/** One instrument of a list. The security's symbol is the qualified code. */
interface QuoteTarget {
  key: string
  /** The key of the record as the caller gave it, which differs when it has no identifier and was not normalised. */
  givenKey: string
  security: Security
}

const log = createLogger('MarketDataFacade')

/** Lists are refreshed with the same records over and over, and normalising them costs more than their quotes do. */
const targetsByRecord = new WeakMap<StockInfo, QuoteTarget | null>()

export const quoteMapKey = canonicalSymbolKey

/** Fails only when no request succeeded, and then for as long as the list cools down. */
export async function fetchQuoteSnapshotsWithMeta(instruments: readonly StockInfo[]): Promise<QuoteSnapshotResult> {
  const targets = quoteTargetsOf(instruments)
  if (targets.length === 0) return emptyResult()
  const key = `${QUOTES_KEY_PREFIX}${targets
    .map(({ security }) => security.instrumentId ?? security.symbol)
    .sort()
    .join()}`
  const read = { ttlMs: QUOTE_LIFETIME_MS, failureKey: `${key}:failure`, cooldownMs: QUOTE_FAILURE_COOLDOWN_MS }
  return readCached(key, () => fetchQuoteSnapshotsInChunks(targets), read)
}

export async function fetchQuoteSnapshots(instruments: readonly StockInfo[]): Promise<QuotesMap> {
  return (await fetchQuoteSnapshotsWithMeta(instruments)).quotes
}

/** One request without a cooldown. A failure is logged and answers no quotes; only the caller's abort rejects. */
export async function fetchBatchQuotes(instruments: readonly StockInfo[], signal?: AbortSignal): Promise<QuotesMap> {
  const targets = quoteTargetsOf(instruments)
  if (targets.length === 0) return {}
  try {
    throwIfAborted(signal)
    const answer = await fetchWatchlistQuotesWithFallback(securitiesOf(targets), signal)
    const { degraded, requested, returned } = answer.meta
    if (degraded && returned > 0) log.info(`[行情批量] 部分成功: ${returned}/${requested} 条，旧缓存兜底 0 条`)
    else if (degraded) log.warn(`[行情批量] 全失败: 0/${requested} 条，接口进入降级状态`)
    return addAnswer(emptyResult(), targets, answer).quotes
  } catch (error) {
    throwIfAborted(signal)
    log.warn('[行情批量] 请求失败:', messageOf(error))
    return {}
  }
}

async function fetchQuoteSnapshotsInChunks(targets: QuoteTarget[]): Promise<QuoteSnapshotResult> {
  const result = (await fetchAggregatedQuoteSnapshots(targets)) ?? (await readChunks(targets))
  const targetsByCode = new Map<string, QuoteTarget | null>()
  for (const target of targets) {
    const other = targetsByCode.get(target.security.symbol)
    targetsByCode.set(target.security.symbol, other === undefined || other?.key === target.key ? target : null)
  }
  for (const [code, target] of targetsByCode) {
    const quote = target && result.quotes[target.key]
    if (quote) result.quotes[code] = quote
  }
  return result
}

async function fetchAggregatedQuoteSnapshots(targets: QuoteTarget[]): Promise<QuoteSnapshotResult | null> {
  try {
    const answer = await withTimeout(READ_TIMEOUT_MS, (signal) => fetchSecurityQuotes(securitiesOf(targets), signal))
    return addAnswer(emptyResult(), targets, answer)
  } catch (error) {
    log.debug('aggregated quote snapshots unavailable, falling back to chunks', error)
    return null
  }
}

async function readChunks(targets: QuoteTarget[]): Promise<QuoteSnapshotResult> {
  const result = emptyResult()
  const chunks = inChunks(targets, CHUNK_SIZE)
  const failures: unknown[] = []
  await forEachInPool(chunks, POOL_SIZE, async (chunk) => {
    try {
      addAnswer(result, chunk, await readQuoteChunk(securitiesOf(chunk), READ_TIMEOUT_MS))
    } catch (error) {
      failures.push(error)
      result.failedSymbols.push(...chunk.map(({ security }) => security.symbol))
      log.warn('fetch quote snapshot chunk failed:', error)
    }
  })
  if (failures.length === chunks.length) throw failures[0]
  return result
}

function addAnswer(
  result: QuoteSnapshotResult,
  targets: QuoteTarget[],
  answer: AggregatedQuotesResult,
): QuoteSnapshotResult {
  const missingKeys = new Set(answer.meta.missingSymbols)
  for (const { key, givenKey, security } of targets) {
    const item = pickQuoteForSecurity(answer.quotes, security)
    if (item) result.quotes[key] = result.quotes[givenKey] = toFacadeQuote(item)
    else if (missingKeys.delete(quoteKeyForSecurity(security))) result.missingSymbols.push(security.symbol)
  }
  result.permissionDenied.push(...answer.meta.permissionDenied)
  return result
}

/** The change stands as the read measured it, which a previous close below 0 has no part in. */
function toFacadeQuote(item: AggregatedQuote): FacadeQuote {
  return item.preClose !== null && item.preClose < 0 ? { ...item, preClose: null } : item
}

function quoteTargetsOf(instruments: readonly StockInfo[]): QuoteTarget[] {
  return instruments.map(quoteTargetOf).filter((target) => target !== null)
}

function quoteTargetOf(record: StockInfo): QuoteTarget | null {
  let target = targetsByRecord.get(record)
  if (target === undefined) {
    const stock = normalizeStockInfo(record) ?? record
    const security = toSecurity(stock, toQualifiedCode(stock))
    target = isHttpQuotable(stock) ? { key: quoteMapKey(stock), givenKey: quoteMapKey(record), security } : null
    targetsByRecord.set(record, target)
  }
  return target
}

function securitiesOf(targets: QuoteTarget[]): Security[] {
  return targets.map(({ security }) => security)
}

function emptyResult(): QuoteSnapshotResult {
  return { quotes: {}, missingSymbols: [], failedSymbols: [], permissionDenied: [] }
}
