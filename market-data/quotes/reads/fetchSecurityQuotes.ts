// The quotes of a list of securities in one answer, over HTTP.
import { resolveInstrumentIdsBatch } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import { loadCnSnapshotPlane } from '#market-data/quotes/whole-market/marketWideQuotes.ts'
import { isAbortError, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import { toQuoteFromSnapshotItem, type AggregatedQuotes } from './AggregatedQuote.ts'
import { isHttpQuotable, quoteKeyForSecurity, type Security } from './Security.ts'
import { answerFor, isQuoteRateLimited, readSharedQuotes, type InstrumentAnswer } from './sharedQuoteBatches.ts'

/**
 * The displaySymbol is the quote key that assemble derives, such as 600519.SH, and the identifier
 * is in lower case.
 */
export interface DeniedInstrument {
  instrumentId: string
  displaySymbol: string
}

/**
 * One quote object can sit under up to three keys of quotes, so meta.returned, not the number of
 * keys, tells how many instruments were answered.
 */
export interface AggregatedQuotesResult {
  quotes: AggregatedQuotes
  meta: {
    source: 'data-quote'
    mode: 'quotes'
    degraded: boolean
    generatedAt: number
    state: QuoteSnapshotResponseV3['state']
    asOfMs: number
    requested: number
    returned: number
    /** The quote keys for which no quote came. */
    missingSymbols: string[]
    /**
     * Securities listed here are not repeated in missingSymbols.
     */
    permissionDenied: DeniedInstrument[]
    /** Present when the answer comes from the fallback: why the read itself failed. */
    readFailure?: unknown
  }
}

interface ResolvedList {
  /** The whole list, with the securities that cannot be quoted. */
  securities: readonly Security[]
  /** Identifiers are in lower case. */
  resolved: { id: string; security: Security }[]
  unresolvedKeys: string[]
}

const log = createLogger('AggregatedQuotes')

/** Fails when the request does, and when not one security can be resolved. */
export async function fetchSecurityQuotes(
  securities: readonly Security[],
  signal?: AbortSignal,
): Promise<AggregatedQuotesResult> {
  return fetchAggregatedQuotes(await resolveList(securities, signal), signal)
}

/** When the request fails, the snapshot of the whole mainland market answers what it can, and the rest is missing. */
export async function fetchWatchlistQuotesWithFallback(
  securities: readonly Security[],
  signal?: AbortSignal,
): Promise<AggregatedQuotesResult> {
  // This stands outside the try because the snapshot plane is looked up by identifier too: when
  // resolving fails there is nothing to fall back on, and the error goes to the caller.
  const list = await resolveList(securities, signal)
  try {
    return await fetchAggregatedQuotes(list, signal)
  } catch (readFailure) {
    // An abort means that the caller no longer wants an answer, so it must not start the load of
    // the plane.
    if (isAbortError(readFailure)) throw readFailure
    log.debug('aggregated watchlist quotes unavailable, falling back to snapshot plane', readFailure)
    const { quotes, meta } = await readFromPlane(list, signal)
    // The plane's answer is assembled as 'ready', so missing quotes have to raise degraded here.
    return { quotes, meta: { ...meta, degraded: meta.degraded || meta.missingSymbols.length > 0, readFailure } }
  }
}

async function resolveList(securities: readonly Security[], signal?: AbortSignal): Promise<ResolvedList> {
  // Securities dropped here count neither as requested nor as missing.
  const eligible = securities.filter(isHttpQuotable)
  const identities = eligible.map(({ instrumentId, symbol, displaySymbol, market, assetType }) => ({
    instrumentId,
    code: symbol,
    displaySymbol,
    market,
    type: assetType,
  }))
  const results = await resolveInstrumentIdsBatch(identities, signal)
  throwIfAborted(signal)
  const list: ResolvedList = { securities, resolved: [], unresolvedKeys: [] }
  // Results are matched to securities by position, so the index must refer to the same filtered
  // array that was sent.
  results.forEach((result, index) => {
    const security = eligible[index]!
    if (result.status === 'resolved') list.resolved.push({ id: result.instrumentId.toLowerCase(), security })
    else list.unresolvedKeys.push(quoteKeyForSecurity(security))
  })
  // An empty list has no first result, so it does not throw here.
  if (list.resolved.length === 0 && results[0]?.status === 'rejected') throw results[0].reason
  return list
}

async function fetchAggregatedQuotes(list: ResolvedList, signal?: AbortSignal): Promise<AggregatedQuotesResult> {
  // This must finish before assemble runs, because answerFor gets only an identifier and relies on
  // what the read has brought in.
  const { batchState, asOfMs } = await readSharedQuotes(
    list.resolved.map(({ id }) => id),
    signal,
  )
  return assemble(list, answerFor, batchState, asOfMs)
}

async function readFromPlane(list: ResolvedList, signal?: AbortSignal): Promise<AggregatedQuotesResult> {
  // The plane is of use only for identifiers that start with cn., so a list of BTC/USDT alone
  // skips the load, and so does a rate limit in force.
  const canHelp = !isQuoteRateLimited() && list.resolved.some(({ id }) => id.startsWith('cn.'))
  const loading = canHelp ? loadCnSnapshotPlane() : Promise.resolve(undefined)
  // The catch sits inside the abort guard: a plane that fails to load becomes undefined and leaves
  // every quote missing, while an abort still rejects.
  const plane = await unlessAborted(
    loading.catch((error: unknown) => {
      log.debug('The snapshot plane is unavailable too', error)
      return undefined
    }),
    signal,
  )
  // An identifier that the plane lacks gives undefined, and an item without a price gives a null
  // quote; assemble counts both as missing.
  const answerOf = (id: string) => {
    const item = plane?.quotes.get(id)
    return item && { quote: toQuoteFromSnapshotItem(item), isDenied: false }
  }
  return assemble(list, answerOf, 'ready', plane?.asOfMs ?? 0)
}

function assemble(
  list: ResolvedList,
  answerOf: (id: string) => Omit<InstrumentAnswer, 'readAt'> | undefined,
  state: AggregatedQuotesResult['meta']['state'],
  asOfMs: number,
): AggregatedQuotesResult {
  const quotes: AggregatedQuotes = {}
  const meta: AggregatedQuotesResult['meta'] = {
    source: 'data-quote',
    mode: 'quotes',
    degraded: state !== 'ready' || list.unresolvedKeys.length > 0,
    generatedAt: Date.now(),
    state,
    asOfMs,
    requested: list.resolved.length + list.unresolvedKeys.length,
    returned: 0,
    missingSymbols: [...list.unresolvedKeys],
    permissionDenied: [],
  }
  // Taken from the whole list, because a 000001 that could not be resolved must still keep the
  // other 000001 from claiming the plain symbol.
  const sharedSymbols = sharedSymbolsOf(list.securities)
  for (const { id, security } of list.resolved) {
    const [answer, key, symbol] = [answerOf(id), quoteKeyForSecurity(security), upperText(security.symbol)]
    if (answer?.isDenied) {
      meta.permissionDenied.push({ instrumentId: id, displaySymbol: key })
      meta.degraded = true
    } else if (answer?.quote) {
      const { quote } = answer
      // Checked before the next line writes the entry, so that a security listed twice raises
      // returned once.
      if (!quotes[id]) meta.returned++
      quotes[id] = quotes[key] = quote
      // A quote under 600519.SH can also be found as 600519. A symbol with two owners is left out,
      // so that a lookup by it finds nothing rather than the wrong instrument.
      if (symbol !== key && !sharedSymbols.has(symbol)) quotes[symbol] ??= quote
      // The answer as a whole is dated by its newest quote.
      meta.asOfMs = Math.max(meta.asOfMs, quote.time)
      meta.degraded ||= quote.stale
    } else meta.missingSymbols.push(key)
  }
  return { quotes, meta }
}

/** The plain symbols of more than one instrument, as 000001 is both an index and a stock. */
function sharedSymbolsOf(securities: readonly Security[]): Set<string> {
  const firstOwners = new Map<string, Security>()
  const shared = new Set<string>()
  for (const security of securities) {
    const symbol = upperText(security.symbol)
    const first = firstOwners.get(symbol)
    // A repeated row has the same quote key as the first owner and shares nothing, but 000001.SH
    // and 000001.SZ differ, so 000001 is added.
    if (!first) firstOwners.set(symbol, security)
    else if (quoteKeyForSecurity(first) !== quoteKeyForSecurity(security)) shared.add(symbol)
  }
  return shared
}
