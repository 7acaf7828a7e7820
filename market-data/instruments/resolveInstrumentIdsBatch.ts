/*
 * Resolves many instruments at once and fills the registry before they are needed. A batch first
 * settles what it can without a request, then groups the rest by asset class; large groups take
 * the batch route, with the class's catalogue to fall back on, and the others go through
 * `resolveInstrumentId`. Prefetches keep one promise for each lookup, and failed ones wait in a
 * set until a timer, the return of the service or a caller starts the retry. All of this state is
 * dropped on a fresh start.
 */
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { isBusyFailure } from '#services/http/failures.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { loadInstrumentCatalogByAssetClass, resolveLookups } from './catalogClient.ts'
import {
  catalogAssetClassOf,
  instrumentLookupOf,
  isCanonicalInstrumentId,
  pickCatalogMatch,
  type InstrumentIdentity,
} from './instrumentLookup.ts'
import { findRegisteredInstrument } from './instrumentRegistry.ts'
import { MarketInstrumentResolutionError, resolveInstrumentId } from './resolveInstrument.ts'

/** Fewer symbols of one asset class are resolved one by one. */
const BATCH_THRESHOLD = 3
/**
 * Longer lookups are left out of a prefetch without an error.
 */
const MAX_LOOKUP_LENGTH = 128
const BUSY_RETRY_MS = 30_000

export type ResolutionResult =
  | { status: 'resolved'; instrumentId: InstrumentId }
  | { status: 'rejected'; reason: unknown }

const log = createLogger('Instruments')

/** By lookup, the request that asked for it. */
const prefetches = new Map<string, Promise<void>>()
/**
 * A lookup in here also keeps its settled promise in `prefetches`, which blocks a new request
 * until the retry removes it.
 */
const failedPrefetches = new Set<string>()
const returnRetry = new ReturnRetry(() => void retryFailedPrefetches())
const busyRetry = new Timer()

onStartFresh(() => {
  returnRetry.reset()
  busyRetry.clear()
  prefetches.clear()
  failedPrefetches.clear()
})

/** Returns one result for each symbol, in their order. It never rejects: each result carries its own failure. */
export async function resolveInstrumentIdsBatch(
  symbols: readonly InstrumentIdentity[],
  signal?: AbortSignal,
): Promise<ResolutionResult[]> {
  // An undefined entry marks a symbol that needs a request. Each such index joins exactly one
  // group, which fills it in later, so no gap is left when the results are returned.
  const results = symbols.map(resolveWithoutRequest)
  const groups = new Map<string | null, number[]>()
  symbols.forEach((symbol, index) => {
    if (results[index]) return
    const assetClass = catalogAssetClassOf(symbol)
    // `push` returns the new length, which is at least 1, so the right side runs only when the
    // class has no group yet. Symbols without a known class share the key null.
    if (!groups.get(assetClass)?.push(index)) groups.set(assetClass, [index])
  })

  const settleGroup = async ([assetClass, indexes]: [string | null, number[]]) => {
    const members = indexes.map((index) => symbols[index]!)
    // Two symbols of a class are resolved singly and three go together. Those without a class are
    // resolved singly however many they are.
    const settled = await (assetClass && members.length >= BATCH_THRESHOLD
      ? resolveGroup(assetClass, members.map(instrumentLookupOf), signal)
      : Promise.all(members.map((member) => resolveInstrumentId(member, signal).then(resolved, rejected))))
    // Groups finish in any order, so each answer is written back to its symbol's original index.
    indexes.forEach((index, position) => (results[index] = settled[position]))
  }
  // Both ways of settling turn failed requests into results, so a failure in one group doesn't cut
  // the others short.
  await Promise.all([...groups].map(settleGroup))
  return results as ResolutionResult[]
}

/**
 * Fills the registry ahead of need. Each lookup is tried once, and again when the service is back or less busy. The promise
 * also waits for those that an earlier call has asked for.
 */
export async function prefetchInstrumentLookups(lookups: readonly string[]): Promise<void> {
  const wanted = [...new Set(lookups.map(trimmedText))].filter((lookup) => lookup && lookup.length <= MAX_LOOKUP_LENGTH)
  const fresh = wanted.filter((lookup) => !prefetches.has(lookup))
  // One promise covers all the new lookups and is stored before anything is awaited, so an
  // overlapping call waits for it instead of asking again.
  const request = askAhead(fresh)
  for (const lookup of fresh) prefetches.set(lookup, request)
  await Promise.all(wanted.map((lookup) => prefetches.get(lookup)!))
}

/** Call it when the services can be reached again, so that nobody has to wait. */
export async function retryFailedPrefetches(): Promise<void> {
  // Otherwise a timer that is still running would start another retry after this one.
  busyRetry.clear()
  const lookups = [...failedPrefetches]
  failedPrefetches.clear()
  // Without this the prefetch below would take the lookups for ones already asked for, and send
  // nothing.
  for (const lookup of lookups) prefetches.delete(lookup)
  await prefetchInstrumentLookups(lookups)
}

async function askAhead(lookups: string[]): Promise<void> {
  try {
    await resolveLookups(lookups)
    // A success while other lookups are still marked as failed must not call off their retry.
    if (failedPrefetches.size === 0) returnRetry.reset()
  } catch (error) {
    log.debug('A prefetch of instruments failed', error)
    // The error ends here, so a prefetch resolves even when it failed. Callers see the outcome in
    // the registry.
    for (const lookup of lookups) failedPrefetches.add(lookup)
    returnRetry.after(error)
    if (isBusyFailure(error)) busyRetry.start(BUSY_RETRY_MS, () => void retryFailedPrefetches())
  }
}

function resolveWithoutRequest(symbol: InstrumentIdentity): ResolutionResult | undefined {
  const { instrumentId, availabilityStatus } = symbol
  const isUnsupported = availabilityStatus === 'unsupported'
  // A well-formed identifier is accepted by its form alone, without a look at the registry or the
  // catalogue.
  if (!isUnsupported && isCanonicalInstrumentId(instrumentId)) return resolved(instrumentId.trim())
  const lookup = instrumentLookupOf(symbol)
  // This comes before the check for an empty lookup, so a record with nothing but an identifier is
  // refused as unsupported under that identifier.
  if (isUnsupported) return refused(lookup || lowerText(instrumentId), 'unsupported')
  if (!lookup) return refused('', 'invalid_identity')
  const known = findRegisteredInstrument(lookup)
  return known && resolved(known.instrumentId)
}

/** When the batch route fails, the members are picked from the whole catalogue of their asset class. */
async function resolveGroup(assetClass: string, lookups: string[], signal?: AbortSignal): Promise<ResolutionResult[]> {
  try {
    // The `await` matters: without it a rejection would leave the function past this `catch`, and
    // the catalogue would never be tried.
    return await askBatchRoute(lookups, signal)
  } catch (error) {
    log.debug(`The batch route failed for ${assetClass}`, error)
  }
  try {
    const rows = await loadInstrumentCatalogByAssetClass(assetClass, signal)
    return lookups.map((lookup) => {
      const match = pickCatalogMatch(rows, lookup)
      return typeof match === 'string' ? refused(lookup, match) : resolved(match.instrumentId)
    })
  } catch (error) {
    // Each lookup gets the same error, because the caller matches results to symbols by position.
    return lookups.map(() => rejected(error))
  }
}

async function askBatchRoute(lookups: string[], signal?: AbortSignal): Promise<ResolutionResult[]> {
  // Repeated lookups are sent once, yet each still gets its own result from the map.
  const resolutions = await resolveLookups([...new Set(lookups)], signal)
  return lookups.map((lookup) => {
    const entry = resolutions.get(lookup)
    // One missing answer discards the whole batch and sends the group to the catalogue. An answer
    // other than "resolved" is final for its lookup and leaves the rest alone.
    if (!entry) throw new Error(`instruments resolve response is missing lookup: ${lookup}`)
    if (entry.status !== 'resolved') return refused(lookup, entry.status)
    if (!entry.instrumentId) throw new Error(`instruments resolve resolved without instrumentId: ${lookup}`)
    return resolved(entry.instrumentId)
  })
}

function resolved(instrumentId: InstrumentId): ResolutionResult {
  return { status: 'resolved', instrumentId }
}

function rejected(reason: unknown): ResolutionResult {
  return { status: 'rejected', reason }
}

function refused(lookup: string, reason: string): ResolutionResult {
  return rejected(new MarketInstrumentResolutionError(lookup, reason))
}
