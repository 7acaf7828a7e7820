// Turns what users and stored state know of an instrument into the identifier that the data service wants. All callers
// share one request for an identity, and a failure is remembered for a while, so that a bad symbol is not asked for
// over and over.
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { fetchCatalogInstrument, fetchInstrumentCatalogPage } from './catalogClient.ts'
import {
  instrumentLookupOf,
  isCanonicalInstrumentId,
  pickCatalogMatch,
  type InstrumentIdentity,
} from './instrumentLookup.ts'
import { findRegisteredInstrument, registerCatalogInstrument } from './instrumentRegistry.ts'

const SEARCH_ROWS = 50
const MAX_REMEMBERED = 200
const REFUSAL_COOLDOWN_MS = 60_000
/** Shorter than the pause before a bar read's second attempt, so that the attempt reaches the service. */
const SERVICE_FAILURE_COOLDOWN_MS = 1000
const BINDINGS_LIFETIME_MS = 300_000

/** `toMarketDataError` reads the reason from these beginnings. */
const MESSAGES: Record<string, (lookup: string) => string> = {
  invalid_identity: () => 'market instrument identity is required',
  unsupported: (lookup) => `market instrument unsupported: ${lookup}`,
  ambiguous: (lookup) => `market instrument alias is ambiguous: ${lookup}`,
}

/** The catalogue has no single instrument for a record. Asking again will not help. */
export class MarketInstrumentResolutionError extends Error {
  override readonly name = 'MarketInstrumentResolutionError'

  constructor(
    readonly lookup: string,
    /** "invalid_identity", "unsupported", "ambiguous", "not_found", or another reason that the service named. */
    readonly reason: string,
  ) {
    super(Object.hasOwn(MESSAGES, reason) ? MESSAGES[reason]!(lookup) : `market instrument not found: ${lookup}`)
  }
}

export type InstrumentResolver = (symbol: InstrumentIdentity, signal?: AbortSignal) => Promise<InstrumentId>

type InstrumentStatus =
  | { status: CatalogInstrument['status']; instrumentId: InstrumentId; instrument: CatalogInstrument }
  /** The service could not be asked. The identifier is the record's own, if it has one. */
  | { status: 'unknown'; instrumentId: InstrumentId | undefined; instrument?: undefined }

const log = createLogger('Instruments')

const flights = new Map<string, Promise<InstrumentId>>()
const cooldowns = new LruMap<string, { until: number; error: unknown }>(MAX_REMEMBERED)
const bindings = new LruMap<string, { at: number; instrument: CatalogInstrument }>(MAX_REMEMBERED)

onStartFresh(() => {
  flights.clear()
  cooldowns.clear()
  bindings.clear()
})

/** Rejects with a `MarketInstrumentResolutionError`, with the service's `HttpError`, or with an abort. */
export async function resolveInstrumentId(symbol: InstrumentIdentity, signal?: AbortSignal): Promise<InstrumentId> {
  throwIfAborted(signal)
  const id = lowerText(symbol.instrumentId)
  const lookup = instrumentLookupOf(symbol) || id
  if (!lookup) throw new MarketInstrumentResolutionError('', 'invalid_identity')
  if (symbol.availabilityStatus === 'unsupported') throw new MarketInstrumentResolutionError(lookup, 'unsupported')

  // An identifier outranks the symbol beside it: two venues list the same pair, and only one of them owns its text.
  const known = findRegisteredInstrument(isCanonicalInstrumentId(id) ? id : lookup)
  if (known) return known.instrumentId

  const key = `${id}|${lookup}`
  const cooldown = cooldowns.get(key)
  if (cooldown && cooldown.until > Date.now()) throw cooldown.error
  return unlessAborted(flights.get(key) ?? startFlight(key, askCatalogue(id, lookup)), signal)
}

/**
 * Tells whether an instrument is still listed. While the service fails, the status is "unknown" and nothing is thrown,
 * so that the instrument can still be opened from the caches.
 */
export async function resolveInstrumentStatus(
  symbol: InstrumentIdentity,
  resolver: InstrumentResolver = resolveInstrumentId,
  signal?: AbortSignal,
): Promise<InstrumentStatus> {
  let instrumentId = isCanonicalInstrumentId(symbol.instrumentId) ? lowerText(symbol.instrumentId) : undefined
  try {
    instrumentId = await resolver(symbol, signal)
    const instrument = findRegisteredInstrument(instrumentId) ?? (await readInstrument(instrumentId, signal))
    return { status: instrument.status === 'inactive' ? 'inactive' : 'active', instrumentId, instrument }
  } catch (error) {
    if (!(error instanceof HttpError)) throw error
    log.warn('The status of an instrument could not be read', symbol.code ?? instrumentId, error)
    return { status: 'unknown', instrumentId }
  }
}

/** Returns the instrument's row with its providers and data plan, or null when they cannot be had. */
export async function fetchInstrumentBindings(
  symbol: InstrumentIdentity,
  signal?: AbortSignal,
): Promise<CatalogInstrument | null> {
  const key = trimmedText(symbol.instrumentId) || `${symbol.market}|${symbol.displaySymbol ?? symbol.code}`
  const cached = bindings.get(key)
  if (cached && Date.now() - cached.at < BINDINGS_LIFETIME_MS) return cached.instrument
  try {
    const instrumentId = await resolveInstrumentId(symbol, signal)
    const instrument = await fetchCatalogInstrument(instrumentId, 'instrument bindings hydration', signal)
    if (instrument)
      for (const name of [key, instrument.instrumentId]) bindings.set(name, { at: Date.now(), instrument })
    return instrument
  } catch (error) {
    log.debug('No bindings for', key, error)
    return null
  }
}

function startFlight(key: string, resolution: Promise<InstrumentId>): Promise<InstrumentId> {
  const flight = resolution
    .catch((error: unknown) => {
      const isRefusal = error instanceof MarketInstrumentResolutionError
      cooldowns.set(key, { until: Date.now() + (isRefusal ? REFUSAL_COOLDOWN_MS : SERVICE_FAILURE_COOLDOWN_MS), error })
      throw error
    })
    .finally(() => flights.delete(key))
  cooldowns.delete(key)
  flights.set(key, flight)
  return flight
}

/** Runs without a signal, because no caller may cancel it for the others. */
async function askCatalogue(id: string, lookup: string): Promise<InstrumentId> {
  if (isCanonicalInstrumentId(id)) return (await readInstrument(id)).instrumentId
  const { instruments } = await fetchInstrumentCatalogPage({ query: lookup, limit: SEARCH_ROWS })
  const match = pickCatalogMatch(instruments, lookup)
  if (typeof match === 'string') throw new MarketInstrumentResolutionError(lookup, match)
  registerCatalogInstrument(match, lookup)
  return match.instrumentId
}

async function readInstrument(instrumentId: InstrumentId, signal?: AbortSignal): Promise<CatalogInstrument> {
  const instrument = await fetchCatalogInstrument(instrumentId, 'instrument resolve', signal).catch(
    (error: unknown) => {
      if (error instanceof HttpError && (error.status === 400 || error.status === 404)) return null
      throw error
    },
  )
  if (!instrument) throw new MarketInstrumentResolutionError(instrumentId, 'not_found')
  return instrument
}
